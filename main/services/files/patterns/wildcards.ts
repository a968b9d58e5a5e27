/** One character that fits, or with `repeats` any run of them, even an empty one. */
export interface Wildcard {
  fits: (char: string) => boolean
  repeats?: true
}

/** Any run of characters at all. */
export const ANYTHING: Wildcard = { fits: () => true, repeats: true }

/** Any run of characters within one name of a path. */
export const IN_NAME: Wildcard = { fits: (char) => char !== '/', repeats: true }

const exactly = (char: string): Wildcard => ({ fits: (other) => other === char })

/** Only a double star reaches across folders. A question mark stands for one character of `one`. */
export const wildcardsIn = (glob: string, one: Wildcard): Wildcard[] =>
  (glob.match(/\*{2,}|[\s\S]/g) ?? []).map((part) => {
    if (part === '?') return { fits: one.fits }
    if (part === '*') return IN_NAME
    return part.startsWith('*') ? ANYTHING : exactly(part)
  })

/** Only the star is special. */
export const starsIn = (text: string): Wildcard[] =>
  text.split('').map((char) => (char === '*' ? ANYTHING : exactly(char)))

/** Whether the text as a whole is what the pattern stands for. */
export const fitsWhole = (pattern: readonly Wildcard[], text: string): boolean =>
  endsOf(pattern, text, [0]).includes(text.length)

/**
 * Where in the text the pattern can end when it begins at one of `starts`. All ways are walked at once: a regular
 * expression tries them one by one, which for a few stars and a long name takes hours.
 */
export function endsOf(pattern: readonly Wildcard[], text: string, starts: readonly number[]): number[] {
  let places = new Set(starts)
  for (const { fits, repeats } of pattern) {
    if (places.size === 0) break
    // A set also visits what is added to it on the way.
    const next = repeats ? places : new Set<number>()
    for (const place of places) if (place < text.length && fits(text.charAt(place))) next.add(place + 1)
    places = next
  }
  return [...places]
}
