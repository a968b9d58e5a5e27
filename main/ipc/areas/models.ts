/*
 * Answers the page's questions about providers and models. Where the page sends options for a
 * provider, withKey first replaces a masked key with the stored one, so that the provider call
 * gets a usable key. Other handlers only turn their arguments into texts, or take what they need
 * from the settings and the platform.
 */
import { isRecord } from '../../../shared/base/isRecord.ts'
import type { MODELS } from '../../../shared/bridge/models.ts'
import type { QUIET } from '../../../shared/bridge/quiet.ts'
import type { ProviderId } from '../../../shared/models/providers.ts'
import { honestyMetrics } from '../../agent/gates/evidence.ts'
import { aiComplete, type CompletionRequest } from '../../agent/providers/complete.ts'
import { effortLevels } from '../../agent/providers/effortLevels.ts'
import { enableProvider } from '../../agent/providers/enable.ts'
import { listModels, verify } from '../../agent/providers/listing.ts'
import { openrouterLiveModels } from '../../agent/providers/models/routerList.ts'
import { modelInfo } from '../../agent/providers/models/windows.ts'
import { platform } from '../../platform/index.ts'
import { unwrapMaskedKey } from '../../services/settings/forPage.ts'
import { getSettings } from '../../services/settings/store.ts'
import type { Forwards } from '../forwards.ts'
import { strArg, textOf } from '../hub.ts'

export const models: Forwards<typeof MODELS & typeof QUIET> = {
  // Arguments are evaluated from left to right, so a blank provider throws PROVIDER_REQUIRED
  // before any key is looked up.
  providerVerify: (provider, options) => verify(strArg(provider, 'provider'), withKey(provider, options)),
  listModels: (provider, options) => listModels(strArg(provider, 'provider'), withKey(provider, options)),
  providerEnable: (provider, request) =>
    enableProvider(strArg(provider, 'provider'), withKey(provider, request)),
  // The key is taken from the settings, not from the page, and is an empty text if none is stored.
  openrouterLiveModels: () => openrouterLiveModels(getSettings().providers.openrouter?.apiKey ?? ''),
  metricsHonesty: honestyMetrics,
  homeDir: () => platform().paths.home(),
  effortLevels: (provider, model) => effortLevels(textOf(provider) as ProviderId, textOf(model)),
  modelInfo: (modelId) => modelInfo(textOf(modelId)),
  // The cast is for the compiler alone; aiComplete gets the request just as the page sent it.
  aiComplete: (params) => aiComplete(params as CompletionRequest),
}

/** The page knows a stored key by its mask alone; the provider gets the key itself. */
function withKey(provider: unknown, options: unknown): { apiKey?: string } {
  // The given key is taken out of the options, so that a mask cannot slip through with the others
  // when no key is found for it.
  const { apiKey: given, ...others } = isRecord(options) ? options : {}
  const apiKey = unwrapMaskedKey(textOf(provider) as ProviderId, given)
  // The other options travel along although the return type names only the key. Without a key, the
  // property is left out altogether.
  return { ...others, ...(apiKey && { apiKey }) }
}
