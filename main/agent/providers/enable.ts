import type { ProviderEnableRequest, ProviderEnableResult } from '../../../shared/models/info.ts'
import {
  isProviderId,
  needsKey,
  PROVIDER_PRESETS,
  type ProviderId,
} from '../../../shared/models/providers.ts'
import { listModels } from './listing.ts'
import { openrouterLiveModels } from './models/routerList.ts'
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
  const fieldErrors = fieldErrorsOf(id, request)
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
  request: ProviderEnableRequest,
): ProviderEnableResult['fieldErrors'] | null {
  const apiKey = keyErrorOf(provider, request.apiKey?.trim() ?? '')
  const baseUrl = provider === 'custom' && !request.baseUrl?.trim() ? 'MISSING_BASE_URL' : null
  return apiKey || baseUrl ? { ...(apiKey && { apiKey }), ...(baseUrl && { baseUrl }) } : null
}

function keyErrorOf(provider: ProviderId, key: string): string | null {
  if (!key) return needsKey(provider) ? 'MISSING_KEY' : null
  return PROVIDER_PRESETS[provider].keyless || plausibleKey(key) ? null : 'INVALID_KEY'
}

function plausibleKey(key: string): boolean {
  return !/\p{Cc}/u.test(key) && !PLACEHOLDER_KEY_RE.test(key)
}

async function offerOf(provider: ProviderId, request: ProviderEnableRequest): Promise<Offer> {
  const live =
    provider === 'openrouter'
      ? await openrouterLiveModels(request.apiKey ?? '', { force: request.refresh !== false })
      : []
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

/** The page's request may hold anything. */
function usable(models: unknown): string[] {
  return Array.isArray(models) ? models.filter((id) => typeof id === 'string' && id.trim() !== '') : []
}

/** The first of the list, which is the newest; at the router a free one of a well-known vendor, if it can be. */
export function pickDefaultModel(
  provider: ProviderId,
  models: readonly string[],
  freeIds?: ReadonlySet<string>,
): string | null {
  const ids = models.map((id) => id.trim()).filter(Boolean)
  if (provider !== 'openrouter') return ids[0] ?? null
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
  if (active.provider === provider) return models.length > 0 && !models.includes(active.model)
  return active.hasKey === false
}
