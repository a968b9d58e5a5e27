import {
  isProviderId,
  type ModelConfig,
  PROVIDER_IDS,
  PROVIDER_PRESETS,
  type ProviderId,
  type ProviderPreset,
} from '../../shared/models/providers.ts'
import type { AppSettings, ModelRef, ProviderEntry } from '../../shared/settings/settings.ts'

type Choice = Pick<AppSettings, 'model' | 'providers'>
type Entry = ProviderEntry | null | undefined

/** The model that a run uses. An incomplete choice is completed, as far as the settings allow. */
export function pickActiveModel({ model, providers }: Choice): ModelConfig | null {
  if (isValidModelChoice(model)) return { ...model, model: model.model.trim() }
  const chosen = model?.provider
  if (isProviderId(chosen) && providers[chosen]?.enabled !== false) {
    const [first] = providerModelList(providers[chosen], PROVIDER_PRESETS[chosen].models)
    if (first) return { ...model, provider: chosen, model: first }
  }
  for (const provider of PROVIDER_IDS) {
    const [entry, preset] = [providers[provider], PROVIDER_PRESETS[provider]]
    const [first] = providerModelList(entry, preset.models)
    const isOffered = entry?.enabled ?? isProviderConfigured(entry, preset)
    if (isOffered && first) return { provider, model: first }
  }
  return null
}

const isValidModelChoice = (choice: Partial<ModelConfig> | null | undefined): boolean =>
  isProviderId(choice?.provider) && isNamed(choice?.model)

/** Whether the provider could be called: it needs no key, or something was set for it. */
export const isProviderConfigured = (entry: Entry, preset: ProviderPreset): boolean =>
  preset.keyless === true || isNamed(entry?.apiKey) || isNamed(entry?.baseUrl)

/** The ids that the provider listed last, else the stored ones, else the fallback. */
export function providerModelList(entry: Entry, fallback: readonly string[]): string[] {
  const lists = [entry?.lastModels, entry?.models].map((list) =>
    (Array.isArray(list) ? list : []).filter(isNamed),
  )
  return lists.find((list) => list.length > 0) ?? fallback.filter(isNamed)
}

/** So that no id hides behind a shorter one that it begins with. */
const LONGEST_FIRST = PROVIDER_IDS.toSorted((a, b) => b.length - a.length)

/** The model that a typed name means: "openai/gpt-5.5", or any part of a known id. */
export function resolveModelQuery({ model, providers }: Choice, typed: string): ModelRef | null {
  const text = typed.trim()
  const query = text.toLowerCase()
  if (!query) return null
  const named = LONGEST_FIRST.find((id) => query.startsWith(`${id}/`) && text.slice(id.length + 1).trim())
  if (named) return { provider: named, model: text.slice(named.length + 1).trim() }

  const modelsOf = (provider: ProviderId): ModelRef[] =>
    [...PROVIDER_PRESETS[provider].models, ...(providers[provider]?.lastModels ?? [])]
      .filter(isNamed)
      .map((id) => ({ provider, model: id }))
  const current = isProviderId(model?.provider) ? [model.provider] : []
  const candidates = [...current, ...LONGEST_FIRST.filter((id) => id !== current[0])].flatMap(modelsOf)
  const id = (one: ModelRef) => one.model.toLowerCase()
  return (
    candidates.find((one) => id(one) === query || `${one.provider}/${id(one)}` === query) ??
    candidates.find((one) => id(one).includes(query)) ??
    null
  )
}

const isNamed = (value: unknown): value is string => typeof value === 'string' && value.trim() !== ''
