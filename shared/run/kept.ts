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
  /** So many characters of the answer's text, with what the provider hung on them. */
  | { text: number; own?: Readonly<Record<string, unknown>> }
  /** The call of this id, with what the provider hung on it. */
  | { call: string; own?: Readonly<Record<string, unknown>> }
  /** A block of the provider's own, word for word. */
  | { own: Readonly<Record<string, unknown>> }
  /** Here the connection broke, and the provider was asked to go on. */
  | { broken: true; own?: undefined }

/**
 * What was kept of a message, as far as it still is what the provider said: a call may have been mended, dropped or
 * interrupted since, and parts that do not fit are worth nothing. A text of blanks is left out, since no provider
 * takes one back.
 */
export function keptOf(
  { by, parts }: KeptTurn,
  text: string,
  calls: readonly { id: string }[],
): KeptTurn | undefined {
  const said = text.trim() ? parts : parts.filter((part) => !('text' in part))
  const ids = said.flatMap((part) => ('call' in part ? [part.call] : []))
  const fits = ids.length === calls.length && calls.every(({ id }, at) => id === ids[at])
  return fits && charsSaid(said) === (text.trim() ? text.length : 0) ? { by, parts: said } : undefined
}

/** The length of the turn's text. */
export const charsSaid = (parts: readonly KeptPart[]): number =>
  parts.reduce((sum, part) => sum + ('text' in part ? part.text : 0), 0)
