/** The forms in which a user may write a name, in either script. Shorter ones would be found in any text. */
export function mcpNameAliases(name: string): string[] {
  const lower = name.trim().toLowerCase()
  if (lower.length < 3) return []
  // Decomposing first saves accented letters: "é" becomes "e" and a mark, and just the mark is
  // removed. Spaces go too, so "weather tools" gives "weathertools".
  const letters = lower.normalize('NFKD').replace(/[^a-z0-9\u0600-\u06ff]/g, '')
  const words = lower.split(/[^a-z0-9\u0600-\u06ff]+/).filter((word) => word.length >= 4)
  const aliases = [
    lower,
    letters,
    toArabic(letters),
    toLatin(letters),
    ...words.flatMap((word) => [word, toArabic(word)]),
  ]
  // A conversion that does not apply gives an empty string, which the length filter drops. A plain
  // one-word name such as "weather" comes up three times before the set merges it.
  return [...new Set(aliases)].filter((alias) => alias.length >= 3)
}

/**
 * Letters without an entry, the vowels, vanish while digits stay: "weather" keeps w, t, h and r
 * and becomes "وتهر".
 */
const toArabic = (text: string): string =>
  /[a-z]/.test(text) ? text.replace(/[a-z]/g, (letter) => LATIN_TO_ARABIC[letter] ?? '') : ''

/**
 * Long vowels are written in Arabic and so survive: "سلام" becomes "slam".
 */
const toLatin = (text: string): string =>
  /[\u0600-\u06ff]/.test(text)
    ? text.replace(/[\u0600-\u06ff]/g, (letter) => ARABIC_TO_LATIN[letter] ?? '')
    : ''

/** Arabic is written without the short vowels. */
const LATIN_TO_ARABIC: Readonly<Record<string, string>> = {
  b: 'ب',
  c: 'ك',
  d: 'د',
  f: 'ف',
  g: 'ج',
  h: 'ه',
  j: 'ج',
  k: 'ك',
  l: 'ل',
  m: 'م',
  n: 'ن',
  p: 'ب',
  q: 'ق',
  r: 'ر',
  s: 'س',
  t: 'ت',
  v: 'ف',
  w: 'و',
  x: 'كس',
  y: 'ي',
  z: 'ز',
}

const ARABIC_TO_LATIN: Readonly<Record<string, string>> = {
  ا: 'a',
  أ: 'a',
  إ: 'i',
  آ: 'a',
  ب: 'b',
  ت: 't',
  ث: 'th',
  ج: 'j',
  ح: 'h',
  خ: 'kh',
  د: 'd',
  ذ: 'dh',
  ر: 'r',
  ز: 'z',
  س: 's',
  ش: 'sh',
  ص: 's',
  ض: 'd',
  ط: 't',
  ظ: 'z',
  غ: 'gh',
  ف: 'f',
  ق: 'q',
  ك: 'k',
  ل: 'l',
  م: 'm',
  ن: 'n',
  ه: 'h',
  و: 'w',
  ي: 'y',
  ى: 'y',
  ة: 'h',
}
