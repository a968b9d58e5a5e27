import { PROVIDER_PRESETS } from '../../../shared/models/providers.ts'

/** "Anthropic" for "Anthropic (Claude)"; the id of a provider that nobody knows. */
export function shortProviderLabel(provider: string): string {
  const preset = Object.entries(PROVIDER_PRESETS).find(([id]) => id === provider)?.[1]
  return preset?.label.replace(/\s*\([^)]*\)\s*$/, '') ?? provider
}
