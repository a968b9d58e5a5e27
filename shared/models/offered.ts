import { trimmedText } from '../base/text.ts'
import { modelKey } from './ids.ts'
import { needsKey, PROVIDER_PRESETS, type ProviderId } from './providers.ts'

/** The first of a provider's models, as we offer them, that its list holds; spelled as in the list. */
export function firstOffered(provider: ProviderId, listed: readonly string[]): string | null {
  for (const offered of PROVIDER_PRESETS[provider].models) {
    const found = listed.find((id) => modelKey(id) === modelKey(offered))
    if (found) return found
  }
  return null
}

/**
 * The model where nobody has named one of this provider, as for an independent verifier. What a server of
 * the user's own has is known from its list alone.
 */
export function chosenOf(provider: ProviderId, lastModels: unknown): string | null {
  const listed = Array.isArray(lastModels) ? lastModels.map(trimmedText).filter(Boolean) : []
  const newest = listed[0] ?? null
  const preset = PROVIDER_PRESETS[provider].models[0] ?? null
  return firstOffered(provider, listed) ?? (needsKey(provider) ? preset : newest)
}
