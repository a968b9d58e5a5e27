import { sleepAbortable } from '../../../../shared/base/async.ts'
import { envInt } from '../../../services/env.ts'
import {
  httpError,
  isRetryableNetworkError,
  networkErrorMessage,
  ProviderHttpError,
  rejectionText,
} from '../errors.ts'
import type { ProviderNotice } from '../types.ts'

/** What a refusal can change. */
export interface JsonRequest {
  headers: Readonly<Record<string, string>>
  body: string
}

export interface PostJsonOptions extends JsonRequest {
  url: string
  signal: AbortSignal
  /** How often a request that did not get through is sent again. */
  maxRetries: number
  onNotice?: ((notice: ProviderNotice) => void) | undefined
  /** Gets the words of a refusal and what was refused; returns what to send instead, if anything. */
  mend?: (reason: string, refused: JsonRequest) => JsonRequest | null
}

/** The statuses of a refusal that is about the request itself. */
const MENDABLE_STATUS: readonly number[] = [400, 404, 422]
const MAX_MENDED = 8
const SERVER_ERROR_BACKOFF_MS = 500
/** The server errors that pass by themselves. */
const RETRYABLE_STATUS: readonly number[] = [500, 502, 503, 504, 507, 521, 522, 524, 529]
/** No wait for a rate limit is longer, whatever the provider asks. */
const RATE_LIMIT_CAP_MS = 1_000

/** One request with what has been tried for it. Each kind of failure has a counter and a budget of its own. */
interface Post extends PostJsonOptions {
  started: number
  budgetMs: number
  mended: number
  networkRetries: number
  serverRetries: number
  rateLimitRetries: number
  rateLimitedSince?: number
}

/** Posts until the provider accepts, and returns the response with its body unread. Sends again only what that can help. */
export async function postJsonWithRetry(options: PostJsonOptions): Promise<Response> {
  const post: Post = {
    ...options,
    started: Date.now(),
    budgetMs: envInt('VAROVA_PROVIDER_RETRY_BUDGET_MS', 10_000),
    mended: 0,
    networkRetries: 0,
    serverRetries: 0,
    rateLimitRetries: 0,
  }
  for (;;) {
    // A rate limit has a window of its own, which is longer.
    if (post.rateLimitRetries === 0 && budgetLeft(post.started, post.budgetMs) === 0) throw budgetSpent(post)
    const response = await send(post)
    if (response?.ok) return response
    if (response) await recover(post, response)
  }
}

/** Nothing when the request did not get through and the wait for the next attempt is over. */
async function send(post: Post): Promise<Response | null> {
  const { url, headers, body, signal } = post
  try {
    // A redirect would hand the key to another host.
    return await fetch(url, { method: 'POST', headers, body: wireBytes(body), signal, redirect: 'manual' })
  } catch (failure) {
    if (signal.aborted || !isRetryableNetworkError(failure)) throw failure
    const reason = networkErrorMessage(failure)
    const wait = Math.min(backoffMs(post.networkRetries), budgetLeft(post.started, post.budgetMs))
    if (post.networkRetries >= Math.floor(post.maxRetries) || wait === 0)
      throw new ProviderHttpError(0, 'network', reason, { cause: failure })
    post.networkRetries++
    post.onNotice?.({ kind: 'retry', text: `Network error (${reason}) — retrying in ${wait}ms.` })
    await sleepAbortable(wait, signal)
    return null
  }
}

/**
 * Half an emoji, as cutting a text can leave it, is no character: some providers refuse the whole request for it. JSON
 * writes such a half as an escape, and nothing else that way.
 */
function wireBytes(body: string): Buffer {
  const whole = body.includes('\\ud')
    ? body.replace(/(?<!\\)((?:\\\\)*)\\ud[89a-f][0-9a-f]{2}/g, '$1\ufffd')
    : body
  return Buffer.from(whole)
}

/** Prepares the next attempt after a refusal, or fails with it. */
async function recover(post: Post, response: Response): Promise<void> {
  const { status } = response
  if (MENDABLE_STATUS.includes(status)) {
    const reason = await rejectionText(response)
    const instead = post.mended < MAX_MENDED ? post.mend?.(reason, post) : null
    if (!instead || (instead.body === post.body && instead.headers === post.headers))
      throw await httpError(response, reason)
    post.mended++
    Object.assign(post, instead)
  } else if (status >= 300 && status < 400) {
    throw redirected(post.url, response)
  } else if (status === 429) {
    await waitForRateLimit(post, response)
  } else if (RETRYABLE_STATUS.includes(status)) {
    await waitForServer(post, response)
  } else {
    throw await httpError(response)
  }
}

function redirected(url: string, response: Response): ProviderHttpError {
  const target = response.headers.get('location') ?? ''
  const { origin, pathname } = URL.canParse(target, url) ? new URL(target, url) : { origin: '', pathname: '' }
  return new ProviderHttpError(
    response.status,
    'wrong_address',
    `This address leads on to ${origin}${pathname}, and your key was not sent there. Enter that address in Settings if you trust it.`,
  )
}

async function waitForRateLimit(post: Post, response: Response) {
  const wished = parseRetryAfter(response.headers.get('retry-after'))
  await drainBody(response)
  const retries = Math.min(Math.max(envInt('VAROVA_RATE_LIMIT_MAX_ATTEMPTS', 8, -Infinity), 1), 50) - 1
  if (post.rateLimitedSince === undefined && retries > 0)
    post.onNotice?.({
      kind: 'rate_limited',
      status: 429,
      text: 'Rate limited (429) — waiting briefly and continuing the same task (no provider switch).',
    })
  post.rateLimitedSince ??= Date.now()
  const left = budgetLeft(post.rateLimitedSince, envInt('VAROVA_RATE_LIMIT_BUDGET_MS', 60_000))
  if (post.rateLimitRetries >= retries || left === 0) throw await httpError(response)
  const wish = wished ?? Math.min(250 * 2 ** post.rateLimitRetries, RATE_LIMIT_CAP_MS)
  post.rateLimitRetries++
  await sleepAbortable(Math.min(jitterMs(wish), RATE_LIMIT_CAP_MS, left), post.signal)
}

async function waitForServer(post: Post, response: Response) {
  const { status } = response
  await drainBody(response)
  const wait = Math.min(jitterMs(SERVER_ERROR_BACKOFF_MS), budgetLeft(post.started, post.budgetMs))
  if (post.serverRetries > 0 || wait === 0) throw await httpError(response)
  post.serverRetries++
  post.onNotice?.({
    kind: 'server_error',
    status,
    text: `Provider error ${status} — retrying once in ${wait}ms.`,
  })
  await sleepAbortable(wait, post.signal)
}

function budgetSpent({ budgetMs, onNotice }: Post): ProviderHttpError {
  const text = `Provider retry budget (${budgetMs}ms) exhausted — the provider did not respond in time.`
  onNotice?.({ kind: 'retry', text: `${text} Try again or check the connection in Settings.` })
  return new ProviderHttpError(0, 'server_error', text)
}

/** The wait that a Retry-After header asks for, in seconds or as a date. */
export function parseRetryAfter(header: string | null): number | null {
  if (!header?.trim()) return null
  const seconds = Number(header)
  const ms = seconds >= 0 ? seconds * 1000 : Math.max(0, Date.parse(header) - Date.now())
  return Number.isNaN(ms) ? null : Math.min(ms, RATE_LIMIT_CAP_MS)
}

const budgetLeft = (since: number, budgetMs: number) => Math.max(0, budgetMs - (Date.now() - since))

const backoffMs = (retry: number) => jitterMs(Math.min(1_500 * 2 ** retry, 8_000))

/** Keeps runs that failed together from coming back together. */
const jitterMs = (ms: number) => Math.round(ms * (0.8 + Math.random() * 0.4))

/** Reads a short body to its end, so that the connection can be used again. */
const drainBody = rejectionText
