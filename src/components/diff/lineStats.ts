export interface DiffStats {
  added: number
  removed: number
}

/** Longer texts are not counted: the comparison would take longer than the count is worth. */
const LINE_DIFF_STATS_LIMIT = 600

/** Added and removed lines between two texts, of which an empty one has none. Nothing for long ones. */
export function lineDiffStats(oldText: string, newText: string): DiffStats | null {
  const [before, after] = [oldText.split('\n'), newText.split('\n')]
  if (Math.max(before.length, after.length) > LINE_DIFF_STATS_LIMIT) return null
  if (oldText === '' || newText === '') return { added: countLines(newText), removed: countLines(oldText) }
  const common = commonLines(before, after)
  return { added: after.length - common, removed: before.length - common }
}

const countLines = (text: string): number => (text === '' ? 0 : text.replace(/\n$/, '').split('\n').length)

/** The length of the longest common subsequence, row by row from the end. */
function commonLines(before: readonly string[], after: readonly string[]): number {
  let below = new Uint32Array(after.length + 1)
  for (const line of before.toReversed()) {
    const row = new Uint32Array(after.length + 1)
    for (let at = after.length - 1; at >= 0; at--) {
      row[at] = after[at] === line ? (below[at + 1] ?? 0) + 1 : Math.max(below[at] ?? 0, row[at + 1] ?? 0)
    }
    below = row
  }
  return below[0] ?? 0
}
