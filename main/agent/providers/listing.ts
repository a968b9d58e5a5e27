/*
 * Asks a provider's own API for its models and returns them sorted and capped, or an error code or
 * text instead of a rejection. The preset decides the form of the request: a list path of its own,
 * the messages protocol, or a bearer key at "/models". All forms then share one fetch, one parser
 * and one way of wording failures. A custom address gets a second try over the messages protocol
 * when the first request fails.
 */
import { withoutMarks } from '../../../shared/models/access.ts'
import type { ListedModel, ModelListing, ProviderCredentials } from '../../../shared/models/info.ts'
import { presetOf, providerBaseUrl } from '../../../shared/models/presets.ts'
import type { ProviderPreset } from '../../../shared/models/providers.ts'
import { networkErrorMessage } from './errors.ts'
import { parseModels, sortNewestFirst } from './models/listedModels.ts'
import { redactKeys } from './redactKeys.ts'

const FETCH_TIMEOUT_MS = 10_000
/**
 * Applied after sorting, so the models cut off are the last in order.
 */
const MODELS_CAP = 500
/** The address names a version already: ".../v1", ".../v1beta/openai". */
const VERSION_PATH_RE = /\/v\d+[a-z-]*(\/[^/]+)?$/i

/** One provider's answer to "which models do you serve?". */
interface ListRequest {
  url: string
  headers: Record<string, string>
}

/** The provider's models as its own API lists them, newest first. */
export async function listModels(provider: string, options: ProviderCredentials): Promise<ModelListing> {
  const id = provider.trim().toLowerCase()
  const preset = presetOf(id)
  if (!preset) return { ok: false, models: [], error: `UNKNOWN_PROVIDER: ${provider}` }
  const base = providerBaseUrl(id, options.baseUrl)
  if (!base) return { ok: false, models: [], error: 'NO_BASE_URL' }
  const apiKey = withoutMarks(options.apiKey)
  try {
    const rows = await fetchModels(requestFor(preset, base, apiKey))
    return { ok: true, models: newest(rows) }
  } catch (error) {
    // If the second try fails or lists nothing, the error of the first one is reported, and the
    // second error is lost.
    const models = id === 'custom' ? await fetchModels(messagesRequest(base, apiKey)).catch(() => []) : []
    if (models.length > 0) return { ok: true, models: newest(models) }
    return { ok: false, models: [], error: redactKeys(failureText(error), apiKey) }
  }
}

/** Whether the provider answers to this key and address, and with which model ids. */
export async function verify(provider: string, options: ProviderCredentials): Promise<ModelListing<string>> {
  const { models, ...outcome } = await listModels(provider, options)
  return { ...outcome, models: models.map((row) => row.id) }
}

function requestFor(preset: ProviderPreset, base: string, apiKey: string): ListRequest {
  if (preset.listPath) return { url: `${base.replace(/\/v1$/, '')}${preset.listPath}`, headers: {} }
  if (preset.protocol === 'anthropic') return messagesRequest(base, apiKey)
  return {
    url: `${withVersion(base)}/models`,
    headers: apiKey ? { Authorization: `Bearer ${apiKey}` } : {},
  }
}

function messagesRequest(base: string, apiKey: string): ListRequest {
  const address = withVersion(base)
  return {
    url: `${address}${VERSION_PATH_RE.test(address) ? '' : '/v1'}/models?limit=1000`,
    headers: { 'x-api-key': apiKey, 'anthropic-version': '2023-06-01' },
  }
}

/** An address that is a host alone means its first version. */
function withVersion(base: string): string {
  const url = URL.canParse(base) ? new URL(base) : null
  return url && /^https?:$/.test(url.protocol) && url.pathname === '/' ? `${base}/v1` : base
}

async function fetchModels({ url, headers }: ListRequest): Promise<ListedModel[]> {
  // A redirect would hand the key to another host.
  const response = await fetch(url, {
    headers,
    redirect: 'manual',
    signal: AbortSignal.timeout(FETCH_TIMEOUT_MS),
  })
  // For a redirect the target says more than the body, so it is taken first.
  const body = response.headers.get('location') ?? (await response.text())
  // An empty body is filtered out, which leaves "HTTP 500" without a dangling dash.
  if (!response.ok)
    throw new Error([`HTTP ${response.status}`, body.slice(0, 240)].filter(Boolean).join(' — '))
  return parseModels(parsed(body))
}

function parsed(body: string): unknown {
  try {
    return JSON.parse(body)
  } catch {
    return null
  }
}

function failureText(error: unknown): string {
  if (!(error instanceof Error)) return String(error)
  // An expired AbortSignal.timeout rejects with a TimeoutError.
  if (/^(Timeout|Abort)Error$/.test(error.name)) return 'TIMEOUT'
  // Fetch reports just "fetch failed" and keeps the real reason in the cause.
  return error.cause ? networkErrorMessage(error) : error.message
}

function newest(rows: readonly ListedModel[]): ListedModel[] {
  return sortNewestFirst(rows).slice(0, MODELS_CAP)
}
