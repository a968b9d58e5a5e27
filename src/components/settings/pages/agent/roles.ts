import { chosenOf } from '../../../../../shared/models/offered.ts'
import { presetOf } from '../../../../../shared/models/presets.ts'
import { isProviderId, PROVIDER_IDS } from '../../../../../shared/models/providers.ts'
import type { AppSettings, ModelRef } from '../../../../../shared/settings/settings.ts'
import { isProviderConfigured } from '../../../../lib/providers.ts'

/** The steps of a run that can have a model of their own. Their texts follow the name. */
export const ROUTER_ROLES = ['plan', 'search', 'edit', 'verify'] as const
export type RouterRole = (typeof ROUTER_ROLES)[number]

type Choice = Pick<AppSettings, 'model' | 'providers'>

/** Those that the settings know come first. */
export const providerIdsOf = (providers: AppSettings['providers']): ModelRef['provider'][] => [
  ...new Set([...(Object.keys(providers) as ModelRef['provider'][]), ...PROVIDER_IDS]),
]

export const providerName = (provider: string): string => presetOf(provider)?.label ?? provider

/** Whether a role that goes to this provider can work at all. */
export function canBeCalled(provider: string, providers: AppSettings['providers']): boolean {
  const preset = presetOf(provider)
  return isProviderId(provider) && preset !== null && isProviderConfigured(providers[provider], preset)
}

/** Somebody else than the session's provider, if possible one that has a key; of them, the model that the engine would take. */
export function autoPickVerifyProvider({ model, providers }: Choice): ModelRef | null {
  const others = providerIdsOf(providers).filter((id) => id !== model.provider)
  const provider = others.find((id) => providers[id]?.apiKey?.trim()) ?? others[0]
  if (!provider) return null
  const own = isProviderId(provider) ? chosenOf(provider, providers[provider]?.lastModels) : null
  return { provider, model: own ?? model.model }
}
