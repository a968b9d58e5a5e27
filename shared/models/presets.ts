import { fullAddress, withoutLogin } from './access.ts'
import { isProviderId, PROVIDER_PRESETS, type ProviderPreset } from './providers.ts'

/** Settings may name a provider that does not exist. */
export function presetOf(provider: string): ProviderPreset | null {
  return isProviderId(provider) ? PROVIDER_PRESETS[provider] : null
}

/** Where a provider is reached; empty for a custom one whose address is not given. */
export function providerBaseUrl(provider: string, override?: string): string {
  return withoutLogin(fullAddress(override)) || (presetOf(provider)?.baseUrl ?? '')
}
