/**
 * Counts characters, words, lines, sentences and bytes of a text and estimates its reading time.
 */
const WORDS_A_MINUTE = 200

/** The measures of a text, in any script. */
export function statsOf(text: string): string {
  const words = text.split(/\s+/).filter(Boolean)
  const unique = new Set(words.map((word) => word.toLowerCase())).size
  // A surrogate pair is two units but counts as one character.
  const chars = text.length - countOf(text, /[\uD800-\uDBFF][\uDC00-\uDFFF]/g)
  // A final line break starts no new line: "a\nb\n" has 2 lines, as has "a\nb".
  const lines = text === '' ? 0 : countOf(text.slice(0, -1), /\n/g) + 1
  const sentences = text.split(/[.!?…]+/).filter((piece) => piece.trim() !== '').length
  return [
    `text_stats — chars: ${chars} · words: ${words.length} (unique ${unique}) · lines: ${lines} · sentences: ${sentences} · bytes: ${Buffer.byteLength(text)}`,
    `reading time: ~${readingTime(words.length / WORDS_A_MINUTE)} (${WORDS_A_MINUTE} wpm)`,
  ].join('\n')
}

const countOf = (text: string, what: RegExp): number => text.match(what)?.length ?? 0

/**
 * 150 words are 0.75 minutes, shown as 45s; even an empty text gets 1s.
 */
const readingTime = (minutes: number): string =>
  minutes < 1 ? `${Math.max(1, Math.round(minutes * 60))}s` : `${Math.round(minutes)} min`
