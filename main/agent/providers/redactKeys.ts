const MOST_CHARS = 300
/** A shorter key would be found in ordinary words. */
const SHORTEST_KEY = 4

/** One short line without the given keys and without what stands in a credential header. */
export function redactKeys(text: string, ...keys: readonly (string | undefined)[]): string {
  return keys
    .map((key) => key?.trim() ?? '')
    .filter((key) => key.length >= SHORTEST_KEY)
    .reduce((clean, key) => clean.replaceAll(key, '[REDACTED]'), text)
    .replace(/(bearer\s+)[^\s"',}]+/gi, '$1[REDACTED]')
    .replace(/(x-api-key["'\s:=]+)[^\s"',}]+/gi, '$1[REDACTED]')
    .replace(/\p{Cc}/gu, ' ')
    .slice(0, MOST_CHARS)
}
