/** The codes that users find explained. */
const NET_CODES: Record<string, number> = {
  ERR_FILE_NOT_FOUND: -6,
  ERR_TIMED_OUT: -7,
  ERR_CONNECTION_RESET: -101,
  ERR_CONNECTION_REFUSED: -102,
  ERR_NAME_NOT_RESOLVED: -105,
  ERR_INTERNET_DISCONNECTED: -106,
  ERR_EMPTY_RESPONSE: -324,
}

/** For a name such as "ERR_TIMED_OUT". */
export const errorCodeOf = (name: string): number => NET_CODES[name] ?? -2
