import { hasLogin, withoutMarks } from '../../../shared/models/access.ts'
import { modelKey } from '../../../shared/models/ids.ts'
import type { ProviderEnableRequest, ProviderEnableResult } from '../../../shared/models/info.ts'
import { firstOffered } from '../../../shared/models/offered.ts'
import {
  isProviderId,
  needsKey,
  PROVIDER_PRESETS,
  type ProviderId,
} from '../../../shared/models/providers.ts'
import type { RouterModelRow } from '../../../shared/models/routerRows.ts'
import { listModels } from './listing.ts'
import { openrouterLiveModels } from './models/routerList.ts'
import { isUsable } from './models/usable.ts'
import { redactKeys } from './redactKeys.ts'

/** Vendors whose models most people know, the first choice first. */
const WELL_KNOWN_VENDORS = ['deepseek', 'z-ai', 'qwen', 'moonshot', 'meta-llama', 'google', 'mistral']

/** What people paste from instructions instead of a key. */
const PLACEHOLDER_KEY_RE =
  /^(sk-)?(x{3,}|your[_-]?api[_-]?key|change[_-]?me|replace[_-]?me|placeholder|test[_-]?key|none|null|todo|tbd)$/i

const LIVE_CATALOG_UNAVAILABLE =
  'LIVE_CATALOG_UNAVAILABLE: the live OpenRouter catalog was unreachable — showing the listed models only.'

/** The models to offer, and where they come from when the best source failed. */
interface Offer {
  models: string[]
  /** Known only from the router's live list. */
  freeIds?: ReadonlySet<string>
  warning?: string
}

/**
 * What a provider offers once it is switched on. Only its fields can refuse that: one that cannot be reached now is
 * enabled with the ids known beforehand and a warning. The caller stores the result.
 */
export async function enableProvider(
  provider: string,
  request: ProviderEnableRequest,
): Promise<ProviderEnableResult> {
  const id = provider.trim().toLowerCase()
  if (!isProviderId(id)) return refused({ error: `UNKNOWN_PROVIDER: ${id}` })
  const fieldErrors = fieldErrorsOf(id, withoutMarks(request.apiKey), withoutMarks(request.baseUrl))
  if (fieldErrors) return refused({ fieldErrors })
  const offer = await offerOf(id, request)
  const models = offer.models.length > 0 ? offer.models : usable(request.curatedModels)
  const defaultModel = pickDefaultModel(id, models, offer.freeIds)
  return {
    ok: true,
    models,
    adopt: shouldAdoptDefault(id, models, request.active),
    ...(defaultModel !== null && { defaultModel }),
    ...(offer.warning && { warning: redactKeys(offer.warning, request.apiKey) }),
  }
}

function refused(why: Pick<ProviderEnableResult, 'error' | 'fieldErrors'>): ProviderEnableResult {
  return { ok: false, models: [], adopt: false, ...why }
}

function fieldErrorsOf(
  provider: ProviderId,
  key: string,
  address: string,
): ProviderEnableResult['fieldErrors'] | null {
  const [apiKey, baseUrl] = [keyErrorOf(provider, key), addressErrorOf(provider, address)]
  return apiKey || baseUrl ? { ...(apiKey && { apiKey }), ...(baseUrl && { baseUrl }) } : null
}

function keyErrorOf(provider: ProviderId, key: string): string | null {
  if (!key) return needsKey(provider) ? 'MISSING_KEY' : null
  return PROVIDER_PRESETS[provider].keyless || !PLACEHOLDER_KEY_RE.test(key) ? null : 'INVALID_KEY'
}

function addressErrorOf(provider: ProviderId, address: string): string | null {
  if (hasLogin(address)) return 'LOGIN_IN_BASE_URL'
  return address || PROVIDER_PRESETS[provider].baseUrl ? null : 'MISSING_BASE_URL'
}

async function offerOf(provider: ProviderId, request: ProviderEnableRequest): Promise<Offer> {
  const live = provider === 'openrouter' ? await routerModels(request) : []
  if (live.length > 0)
    return {
      models: live.map((row) => row.id),
      freeIds: new Set(live.filter((row) => row.free).map((row) => row.id)),
    }
  const listed = await listModels(provider, request)
  if (listed.models.length === 0)
    return { models: [], warning: `MODEL_LIST_UNAVAILABLE: ${listed.error || 'no models returned'}` }
  return {
    models: listed.models.map((row) => row.id),
    ...(provider === 'openrouter' && { warning: LIVE_CATALOG_UNAVAILABLE }),
  }
}

async function routerModels({ apiKey, refresh }: ProviderEnableRequest): Promise<RouterModelRow[]> {
  const rows = await openrouterLiveModels(withoutMarks(apiKey), { force: refresh !== false })
  return rows.filter((row) => isUsable(row.id, { supported_parameters: row.supportedParameters }))
}

/** The page's request may hold anything. */
function usable(models: unknown): string[] {
  return Array.isArray(models) ? models.filter((id) => typeof id === 'string' && id.trim() !== '') : []
}

/** The first that we offer, else the newest; at the router a free one of a well-known vendor, if it can be. */
export function pickDefaultModel(
  provider: ProviderId,
  models: readonly string[],
  freeIds?: ReadonlySet<string>,
): string | null {
  const ids = models.map((id) => id.trim()).filter(Boolean)
  if (provider !== 'openrouter') return firstOffered(provider, ids) ?? ids[0] ?? null
  const free = ids.filter((id) => (freeIds ? freeIds.has(id) : /:free$/i.test(id)))
  return wellKnown(free) ?? free[0] ?? wellKnown(ids) ?? ids[0] ?? null
}

function wellKnown(ids: readonly string[]): string | null {
  for (const vendor of WELL_KNOWN_VENDORS) {
    const id = ids.find((one) => one.split('/')[0]?.toLowerCase() === vendor)
    if (id) return id
  }
  return null
}

/** The model in use gives way only when it cannot work: none chosen, gone from this provider, or without a key. */
export function shouldAdoptDefault(
  provider: ProviderId,
  models: readonly string[],
  active: ProviderEnableRequest['active'],
): boolean {
  if (!active?.model?.trim()) return true
  const isActive = (id: string) => modelKey(id) === modelKey(active.model)
  if (active.provider === provider) return models.length > 0 && !models.some(isActive)
  return active.hasKey === false
}
