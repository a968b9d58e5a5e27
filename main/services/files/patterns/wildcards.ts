/** One character that fits, or with `repeats` any run of them, even an empty one. */
export interface Wildcard {
  fits: (char: string) => boolean
  repeats?: true
  /** The run ends where a name of the path begins. */
  endsAtName?: true
}

/** Any run of characters at all. */
export const ANYTHING: Wildcard = { fits: () => true, repeats: true }

/** Any run of characters within one name of a path. */
export const IN_NAME: Wildcard = { fits: (char) => char !== '/', repeats: true }

/** Any folders on the way to a name, even none. */
const FOLDERS: Wildcard = { fits: () => true, repeats: true, endsAtName: true }

const exactly = (char: string): Wildcard => ({ fits: (other) => other === char })

/**
 * Only a double star reaches across folders. As a name of its own it stands for no folder too. A question mark stands
 * for one character of `one`.
 */
export const wildcardsIn = (glob: string, one: Wildcard): Wildcard[] =>
  (glob.match(/(?<![^/])\*{2,}\/(?!$)|\*{2,}|[\s\S]/g) ?? []).map((part) => {
    if (part === '?') return { fits: one.fits }
    if (part === '*') return IN_NAME
    if (part.endsWith('*/')) return FOLDERS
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
  for (const { fits, repeats, endsAtName } of pattern) {
    if (places.size === 0) break
    // A set also visits what is added to it on the way.
    const next = repeats ? places : new Set<number>()
    for (const place of places) if (place < text.length && fits(text.charAt(place))) next.add(place + 1)
    places = endsAtName ? new Set([...next].filter((place) => isNameAt(text, place))) : next
  }
  return [...places]
}

const isNameAt = (text: string, place: number): boolean => place === 0 || text[place - 1] === '/'
