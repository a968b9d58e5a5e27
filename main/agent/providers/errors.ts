import { isRecord } from '../../../shared/base/isRecord.ts'
import { messageOf } from '../../../shared/base/messageOf.ts'
import type { ProviderErrorKind } from '../../../shared/run/failures.ts'
import type { KeptTurn } from '../../../shared/run/kept.ts'
import { redactSecrets } from '../../services/safety/redact.ts'

/** The failure of a model call. Its message is one English line and never a provider's raw payload. */
export class ProviderHttpError extends Error {
  override name = 'ProviderHttpError'
  /** 0 when there was no response. */
  readonly status: number
  readonly kind: ProviderErrorKind

  constructor(status: number, kind: ProviderErrorKind, message: string, options?: ErrorOptions) {
    super(message, options)
    this.status = status
    this.kind = kind
  }
}

/** What had been streamed when an answer broke off. */
export interface PartialAnswer {
  partialText: string
  partialThinking: string
  /** What the provider has to be given back for the answer to go on. */
  partialKept?: KeptTurn | undefined
  /** How many times the answer had been continued already. */
  depth: number
  /** A tool call had begun, complete or not. */
  partialToolCall: boolean
}

export class StreamDroppedError extends ProviderHttpError implements PartialAnswer {
  override name = 'StreamDroppedError'
  readonly partialText: string
  readonly partialThinking: string
  readonly partialKept: KeptTurn | undefined
  readonly depth: number
  readonly partialToolCall: boolean

  /** Without a cause the stream simply closed. */
  constructor(partial: PartialAnswer, cause?: unknown) {
    const why =
      cause === undefined
        ? 'connection closed before a completion signal arrived'
        : networkErrorMessage(cause)
    const exhausted = partial.depth > 0 ? ' Recovery attempts were exhausted.' : ''
    super(
      0,
      'network',
      `Stream ended before completion after ${partial.partialText.length} characters (${why}).${exhausted} Retry the request or check the provider/connection in Settings.`,
      { cause },
    )
    this.partialText = partial.partialText
    this.partialThinking = partial.partialThinking
    this.partialKept = partial.partialKept
    this.depth = partial.depth
    this.partialToolCall = partial.partialToolCall
  }
}

/** Also what the user reads when a run fails for it. */
export const INVALID_KEY = 'Invalid API key (401). Check Settings → AI providers.'
const NO_CREDITS =
  'Insufficient credits (402): this provider account has no balance. Add credits to the provider account or switch the provider/key in Settings → Providers.'
export const RATE_LIMITED =
  'Rate limited (429) - retries were exhausted; the chosen provider was kept. Wait briefly, then send again.'

/** The error of a refused request. A body that was read before is handed in. */
export async function httpError(response: Response, body?: string): Promise<ProviderHttpError> {
  const { status } = response
  const kind = kindOfStatus(status) ?? 'bad_request'
  if (kind === 'invalid_key') return new ProviderHttpError(status, kind, INVALID_KEY)
  if (kind === 'no_credits') return new ProviderHttpError(status, kind, NO_CREDITS)
  if (kind === 'rate_limited') return new ProviderHttpError(status, kind, RATE_LIMITED)

  const text = body || (await rejectionText(response))
  const reason = sanitizeErrorText(text) || sanitizeErrorText(response.statusText)
  if (kind === 'bad_request' && saysContextFull(text))
    return new ProviderHttpError(status, 'context_full', `Provider error ${status}: ${reason}`)
  const message =
    kind === 'forbidden'
      ? `Access forbidden (403): ${reason || 'Forbidden'}`
      : kind === 'not_found'
        ? `Model not found (404): ${reason || 'Model not found'}`
        : `Provider error ${status}: ${reason || 'Unknown provider error'}`
  return new ProviderHttpError(status, kind, message)
}

const REFUSAL_CHARS = 4_000
const REFUSAL_MS = 2_000

/** The beginning of a refused response's body; empty when it cannot be read. */
export async function rejectionText({ body }: Response): Promise<string> {
  return body && !body.locked ? beginningOf(body.getReader()) : ''
}

/** What else a body says after this text, as far as anybody wants to know. Some never end. */
export async function beginningOf(
  reader: ReadableStreamDefaultReader<Uint8Array>,
  begun = '',
): Promise<string> {
  let text = begun
  const stop = () => void reader.cancel().catch(() => {})
  const limit = setTimeout(stop, REFUSAL_MS)
  const decoder = new TextDecoder()
  try {
    while (text.length < REFUSAL_CHARS) {
      const { done, value } = await reader.read()
      if (done) break
      text += decoder.decode(value, { stream: true })
    }
  } catch {
    // What has arrived is all that will be known.
  } finally {
    clearTimeout(limit)
    stop()
  }
  return text.slice(0, REFUSAL_CHARS)
}

/** The failure of a call that was answered with an error, a whole answer or a page to log in, and no stream. */
export function notStreamedError(body: string): ProviderHttpError {
  const page = body.replace(/<(script|style)\b[\s\S]*?(<\/\1>|$)/gi, ' ').replace(/<[^>]*>/g, ' ')
  const isPage = /^\s*</.test(body)
  const reason = sanitizeErrorText(isPage ? page : body)
  const words = reason || sanitizeErrorText(`: ${body}`).slice(2)
  const kind = providerErrorKindOf(new Error(words))
  return new ProviderHttpError(
    200,
    kind !== 'unknown' ? kind : reason && !isPage ? 'bad_request' : 'wrong_address',
    `This address did not answer like a model: ${words}`,
  )
}

/** Whether a refusal means that the conversation is longer than the model can read. */
export const saysContextFull = (text: string): boolean =>
  /context_length_exceeded|model_context_window_exceeded|prompt is too long|maximum context length|exceed context limit/i.test(
    text,
  )

function kindOfStatus(status: unknown): ProviderErrorKind | null {
  if (typeof status !== 'number') return null
  return STATUS_KINDS[status] ?? (status >= 500 ? 'server_error' : null)
}

const STATUS_KINDS: Readonly<Record<number, ProviderErrorKind>> = {
  401: 'invalid_key',
  402: 'no_credits',
  403: 'forbidden',
  404: 'not_found',
  429: 'rate_limited',
}

/** What tells the kind of an error that has only its text. The first line that fits decides. */
const PHRASES: readonly (readonly [ProviderErrorKind, RegExp])[] = [
  ['no_credits', /\b402\b|insufficient credits|no credits|never purchased credits|add credits/i],
  ['invalid_key', /\b401\b|invalid api key|unauthorized/i],
  ['forbidden', /\b403\b|forbidden/i],
  ['not_found', /\b404\b|model not found/i],
  ['rate_limited', /\b429\b|rate.?limit/i],
  ['server_error', /\b5\d\d\b|provider error 5/i],
]

export function providerErrorKindOf(failure: unknown): ProviderErrorKind {
  if (failure instanceof ProviderHttpError) return failure.kind
  const text = messageOf(failure)
  return (
    kindOfStatus(memberOf(failure, 'status')) ??
    PHRASES.find(([, phrase]) => phrase.test(text))?.[0] ??
    (isRetryableNetworkError(failure) ? 'network' : 'unknown')
  )
}

/** The request did not get through: worth another try. */
export function isRetryableNetworkError(failure: unknown): boolean {
  return /ECONNRESET|ECONNREFUSED|ETIMEDOUT|EAI_AGAIN|EPIPE|UND_ERR|socket hang up|fetch failed|network|Stream stalled/i.test(
    `${messageOf(failure)} ${memberOf(failure, 'code') ?? ''}`,
  )
}

/** The answer broke off while it was being read. */
export function isStreamDropError(failure: unknown): boolean {
  return (
    isRetryableNetworkError(failure) ||
    /terminated|premature close|connection reset|stream reset|socket|EOF|unexpected end/i.test(
      messageOf(failure),
    )
  )
}

/** Room for what a provider asks the user to do, with the address where. */
const MAX_REASON = 300

/** One short line of plain ASCII without secrets; empty where a payload holds no readable reason. */
export function sanitizeErrorText(text: unknown): string {
  if (typeof text !== 'string') return ''
  const trimmed = text.trim()
  const line = (/^[{[]/.test(trimmed) ? reasonInPayload(trimmed) : trimmed)
    .replace(/\s+/g, ' ')
    .replace(/[^ -~]/g, '')
    .slice(0, MAX_REASON)
    .trim()
  return redactSecrets(line)
}

function reasonInPayload(json: string): string {
  let root: unknown
  try {
    root = JSON.parse(json)
  } catch {
    return ''
  }
  return reasonIn(root)
}

/** Providers wrap it in many ways: in lists, in "error", in "detail", and in all of these at once. */
export function reasonIn(value: unknown): string {
  if (typeof value === 'string') return value
  if (Array.isArray(value)) return reasonIn(value[0])
  if (!isRecord(value)) return ''
  const { error, message, detail, msg, type } = value
  return [error, message, detail, msg, type].map(reasonIn).find(Boolean) ?? ''
}

/** The client reports "fetch failed" and hangs the true reason on it as the cause. */
export function networkErrorMessage(failure: unknown): string {
  const reason = failure instanceof Error ? causeText(failure.cause) : ''
  const text = messageOf(failure)
  return sanitizeErrorText(reason ? `${text}: ${reason}` : text) || 'Network error.'
}

function causeText(cause: unknown): string {
  // Where a name has several addresses and none answers, the cause has no message, only a code.
  if (cause instanceof Error) return cause.message || String(memberOf(cause, 'code') ?? '')
  return typeof cause === 'string' ? cause : ''
}

function memberOf(value: unknown, name: string): unknown {
  return typeof value === 'object' && value !== null ? Reflect.get(value, name) : undefined
}
