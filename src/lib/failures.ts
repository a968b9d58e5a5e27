import type { FailureCode } from '../../shared/run/failures.ts'

/** Each has a title, a reason and a next step in the dictionary: "err.display.title.…" and so on. */
export type FailureKind =
  | 'auth'
  | 'quota'
  | 'access'
  | 'model'
  | 'rateLimit'
  | 'provider'
  | 'request'
  | 'context'
  | 'address'
  | 'network'
  | 'blocked'
  | 'generic'

/** What there is to say of each failure: the texts of its kind, or one sentence that says it all. */
const TEXTS: Readonly<Record<FailureCode, FailureKind | `err.${string}`>> = {
  invalid_key: 'auth',
  no_credits: 'quota',
  forbidden: 'access',
  not_found: 'model',
  rate_limited: 'rateLimit',
  server_error: 'provider',
  bad_request: 'request',
  context_full: 'context',
  wrong_address: 'address',
  network: 'network',
  content_filter: 'blocked',
  refusal: 'blocked',
  unknown: 'generic',
  tool_failed: 'err.run.toolFailed',
  NO_PARAMS: 'err.run.badParams',
  BAD_SHAPE: 'err.run.badParams',
  NO_USER_MESSAGE: 'err.run.noUserMessage',
  NO_MODEL: 'err.setup.noModel',
  NO_API_KEY: 'err.setup.noApiKey',
}

/** Saved rows and other versions may name what this one doesn't know. */
export const isFailureCode = (code: unknown): code is FailureCode =>
  typeof code === 'string' && Object.hasOwn(TEXTS, code)

/** The keys of its texts. */
export interface FailureTexts {
  kind: FailureKind
  reason: string
  next?: string
}

export function failureTexts(code: FailureCode): FailureTexts {
  const found = TEXTS[code]
  return isSentence(found) ? { kind: 'generic', reason: found } : textsOfKind(found)
}

export const textsOfKind = (kind: FailureKind): FailureTexts => ({
  kind,
  reason: `err.display.reason.${kind}`,
  next: `err.display.next.${kind}`,
})

const isSentence = (text: string): text is `err.${string}` => text.startsWith('err.')
