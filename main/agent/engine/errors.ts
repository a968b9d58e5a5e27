import { messageOf } from '../../../shared/base/messageOf.ts'
import { oneLine } from '../../../shared/base/text.ts'
import type { ModelConfig } from '../../../shared/models/providers.ts'
import type { ProviderErrorKind } from '../../../shared/run/failures.ts'
import { redactSecrets } from '../../services/safety/redact.ts'
import { INVALID_KEY, providerErrorKindOf, RATE_LIMITED, sanitizeErrorText } from '../providers/errors.ts'

const FATAL: ReadonlySet<ProviderErrorKind> = new Set([
  'invalid_key',
  'no_credits',
  'forbidden',
  'not_found',
  'bad_request',
  'context_full',
  'wrong_address',
])

/** How providers say that a conversation is too long for the model. */
export const CONTEXT_OVERFLOW =
  /context (?:length|window)|maximum context|token limit|prompt (?:is )?too long|\b413\b|exceeds? \D*tokens/i

/** Neither a retry nor another model would help. */
export const isFatalProviderError = (failure: unknown): boolean => FATAL.has(providerErrorKindOf(failure))

/** The provider layer has spent its own retries already. */
export const isRateLimitExhausted = (failure: unknown): boolean =>
  providerErrorKindOf(failure) === 'rate_limited'

/** Worth another try on the same model, and no reason to leave it. */
export function isSlowProviderError(failure: unknown): boolean {
  return (
    providerErrorKindOf(failure) === 'network' ||
    /stalled|timeout|timed out|ETIMEDOUT|ECONNRESET|stream idle watchdog/i.test(String(failure))
  )
}

/** The one sentence that says why a run has failed. The page has words of its own for each code. */
export function friendlyError(failure: unknown, { provider, model }: ModelConfig): string {
  const text = messageOf(failure)
  switch (failureCode(failure)) {
    case 'no_credits':
      return 'Insufficient credits (402): add balance to the provider account or switch the provider/key in Settings → Providers.'
    case 'network':
      return `Network error — check connection/proxy. (provider: ${provider})`
    case 'invalid_key':
      return INVALID_KEY
    case 'forbidden':
      return 'Access forbidden (403). Check the provider/key permissions in Settings → AI providers.'
    case 'rate_limited':
      return RATE_LIMITED
    case 'not_found':
      return `Model not found (404): ${model}. Check the model name in Settings.`
    case 'server_error':
      return 'Provider server error (5xx). Wait a moment and try again, or switch the provider/model in Settings → AI providers.'
    case 'bad_request':
      return `Bad request (${statusOf(failure)}): ${reasonOf(text)}`
    case 'context_full':
      return 'The conversation is too long for this model. Use "Compact" to shorten it, then go on.'
    case 'wrong_address':
      return redactSecrets(oneLine(text))
    case 'content_filter':
      return 'The provider safety filter blocked this response (content_filter). Rephrase the request or try another model.'
    case 'refusal':
    case 'unknown':
      return reasonOf(text)
  }
}

/** A failure in one line, for a notice. */
export function briefErr(failure: unknown): string {
  return redactSecrets(oneLine(messageOf(failure))).slice(0, 160)
}

/** The words are looked at only where nothing else tells the kind: a "400" may be part of any number. */
export function failureCode(failure: unknown): ProviderErrorKind {
  const text = messageOf(failure)
  // Some providers report their filter as a request that they don't accept.
  if (/content[_ ]filter/i.test(text)) return 'content_filter'
  const kind = providerErrorKindOf(failure)
  if ((kind === 'bad_request' || kind === 'unknown') && CONTEXT_OVERFLOW.test(text)) return 'context_full'
  if (kind !== 'unknown') return kind
  if (/enotfound|stream idle watchdog/i.test(text)) return 'network'
  return /\b400\b/.test(text) ? 'bad_request' : 'unknown'
}

/** The provider's own reason, unless it is a piece of a payload. */
function reasonOf(text: string): string {
  const reason = sanitizeErrorText(text)
  return reason !== '' && !/[{}[\]]/.test(reason) ? reason : 'Check Settings → AI providers.'
}

function statusOf(failure: unknown): number {
  const status = failure instanceof Error && 'status' in failure ? failure.status : 0
  return typeof status === 'number' && status > 0 ? status : 400
}
