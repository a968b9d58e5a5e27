/*
 * Decides from the settings whether texts are embedded by a provider or on this machine. A
 * provider named there goes before the first configured one. LOCAL is the answer when embeddings
 * are not enabled, no provider is found, or the one found lacks an address or a key that it needs.
 */
import { providerBaseUrl } from '../../../../shared/models/presets.ts'
import { isProviderId } from '../../../../shared/models/providers.ts'
import { getSettings } from '../../../services/settings/store.ts'
import { configuredProviders, credentialsIn } from '../../providers/routing.ts'
import { asNumber } from '../../toolkit/args.ts'
import { type Embedder, LOCAL } from './embed.ts'

const MODEL = 'text-embedding-3-small'
const KEYLESS = new Set(['ollama', 'custom'])

/** Who turns texts into vectors: a provider, when the settings want one and it can be reached, else this machine. */
export function chosenEmbedder(): Embedder {
  const settings = getSettings()
  const { enabled, model = MODEL, dims, batchSize, timeoutMs, ...wanted } = settings.embeddings
  const provider = wanted.provider || configuredProviders(settings)[0]
  if (enabled !== true || !provider) return LOCAL
  const { apiKey, baseUrl } = credentialsIn(isProviderId(provider) ? settings.providers[provider] : undefined)
  const address = providerBaseUrl(provider, baseUrl).replace(/\/+$/, '')
  if (!address || !(apiKey || KEYLESS.has(provider))) return LOCAL
  // The id changes with provider, model or dims, and the index then makes all its vectors again. A
  // batchSize of 0 becomes 64, and 500 becomes 128.
  return {
    engine: 'provider',
    id: `provider:${provider}:${model || MODEL}:${dims ?? 'native'}`,
    url: `${address}/embeddings`,
    key: apiKey,
    model: model || MODEL,
    dims,
    batchSize: Math.max(1, Math.min(128, Math.floor(asNumber(batchSize, 0)) || 64)),
    timeoutMs: asNumber(timeoutMs, 0) || 15_000,
  }
}
