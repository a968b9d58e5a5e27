/** Why a provider gave no answer that could be used. */
export type ProviderErrorKind =
  | 'invalid_key'
  | 'no_credits'
  | 'forbidden'
  | 'not_found'
  | 'rate_limited'
  | 'server_error'
  | 'bad_request'
  /** The conversation is longer than the model can read. */
  | 'context_full'
  /** What answers at the address is no model: a page to log in, or the way to another address. */
  | 'wrong_address'
  | 'network'
  | 'content_filter'
  | 'refusal'
  | 'unknown'

/** Why a run could not begin. */
export type StartErrorCode = 'NO_PARAMS' | 'BAD_SHAPE' | 'NO_USER_MESSAGE' | 'NO_MODEL' | 'NO_API_KEY'

/** Why a run has failed. It travels beside the sentence, and whoever shows the failure finds their own words by it. */
export type FailureCode = ProviderErrorKind | StartErrorCode | 'tool_failed'
