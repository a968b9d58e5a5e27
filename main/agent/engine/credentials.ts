import type { AgentRunParams, ProviderCredentials } from '../../../shared/agentRun.ts'
import type { ModelConfig } from '../../../shared/providers.ts'
import type { AppSettings } from '../../../shared/settings.ts'
import { getSettings } from '../../services/settings/store.ts'

/**
 * The key and address of the run's provider, from the first source that knows either: two sources are never mixed,
 * or a key would reach an address that it was not meant for.
 */
export function resolveCredentials(
  params: AgentRunParams,
  settings: Readonly<AppSettings>,
): ProviderCredentials {
  const { provider } = params.model
  return (
    credentialsIn(params) ??
    credentialsIn(params.providers?.[provider]) ??
    credentialsIn(settings.providers[provider]) ??
    // The user may have entered a key since the run began.
    credentialsIn(getSettings().providers[provider]) ??
    {}
  )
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

function credentialsIn(source: ProviderCredentials | undefined): ProviderCredentials | null {
  const [apiKey, baseUrl] = [trimmed(source?.apiKey), trimmed(source?.baseUrl)]
  return apiKey || baseUrl ? { ...(apiKey && { apiKey }), ...(baseUrl && { baseUrl }) } : null
}

const trimmed = (value: unknown): string => (typeof value === 'string' ? value.trim() : '')
