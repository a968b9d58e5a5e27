import type { ProviderCredentials } from '../../../shared/models/info.ts'
import type { ModelConfig } from '../../../shared/models/providers.ts'
import type { AgentRunParams } from '../../../shared/run/run.ts'
import type { AppSettings } from '../../../shared/settings/settings.ts'
import { getSettings } from '../../services/settings/store.ts'
import { credentialsIn } from '../providers/routing.ts'

/**
 * The key and address of the run's provider, from the first source that knows either: two sources are never mixed,
 * or a key would reach an address that it was not meant for.
 */
export function resolveCredentials(
  params: AgentRunParams,
  settings: Readonly<AppSettings>,
): ProviderCredentials {
  const { provider } = params.model
  const sources = [
    params,
    params.providers?.[provider],
    settings.providers[provider],
    // The user may have entered a key since the run began.
    getSettings().providers[provider],
  ]
  return sources.map(credentialsIn).find(({ apiKey, baseUrl }) => apiKey || baseUrl) ?? {}
}

/** What a model of the run is called with. The run's own credentials reach the run's own provider alone. */
export function credentialsFor(
  run: { params: Pick<AgentRunParams, 'model'>; creds: ProviderCredentials },
  model: Pick<ModelConfig, 'provider'>,
  own: ProviderCredentials = {},
): ProviderCredentials {
  const shared = model.provider === run.params.model.provider ? run.creds : {}
  return { ...shared, ...credentialsIn(own) }
}
