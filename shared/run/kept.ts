/**
 * What a provider itself said in one finished turn. Its next request has to hold it as it came: reasoning is sealed
 * by the provider, and a seal that is changed, moved or missing makes it refuse the conversation. Nobody else reads it.
 */
export interface KeptTurn {
  /** `provider|model`, with a hash of the address behind it when the user named one. Only that place may get it. */
  by: string
  /** In the provider's order. */
  parts: readonly KeptPart[]
}

export type KeptPart =
  /** So many characters of the answer's text. */
  | { text: number }
  /** The call of this id, with what the provider hung on it. */
  | { call: string; own?: Readonly<Record<string, unknown>> }
  /** A block of the provider's own, word for word. */
  | { own: Readonly<Record<string, unknown>> }
