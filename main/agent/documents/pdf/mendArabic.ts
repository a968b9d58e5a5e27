/* Word processors describe some glyphs by the letters that they stand for, and those are then read from the wrong end. */

const ARABIC = /\p{Script=Arabic}/u

/** "الأول" has come out as "األول": no word begins like that, so it also tells how the rest of the page is written. */
const TURNED_ARTICLE = /(?<!\p{L})([وفبك]?)ا([اأإآ])ل/gu
const TURNED_NO = /(?<![\p{L}\p{M}])ال(?![\p{L}\p{M}])/gu

const BRACKETS = /[()[\]{}]/g
const MIRRORED: Record<string, string> = { '(': ')', ')': '(', '[': ']', ']': '[', '{': '}', '}': '{' }

/** The lines of a page with what Arabic text has suffered in the file put right, as far as it can be told. */
export function mendArabic(lines: readonly string[]): string[] {
  if (!lines.some((line) => ARABIC.test(line))) return [...lines]
  const isTurned = lines.some((line) => line.search(TURNED_ARTICLE) !== -1)
  return lines
    .map((line) => (isTurned ? line.replace(TURNED_ARTICLE, '$1ال$2').replace(TURNED_NO, 'لا') : line))
    .map((line) => (!isPaired(line) && isPaired(mirrored(line)) ? mirrored(line) : line))
}

const mirrored = (line: string): string => line.replace(BRACKETS, (bracket) => MIRRORED[bracket] ?? bracket)

/** Whether every bracket that opens is closed behind it. */
function isPaired(line: string): boolean {
  const open: string[] = []
  for (const [bracket] of line.matchAll(BRACKETS)) {
    if ('([{'.includes(bracket)) open.push(bracket)
    else if (open.pop() !== MIRRORED[bracket]) return false
  }
  return open.length === 0
}
