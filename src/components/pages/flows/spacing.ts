/** The drawing of a flow's runs, in its own units, and the lines between which it stands. */
export const SPACING = { width: 42, height: 18, left: 2, right: 40, top: 3, base: 15 }

/** A point for each pause between two runs: the longest one on the top line, none at all on the base. */
export function spacingPoints(starts: readonly number[]): [x: number, y: number][] {
  const { left, right, top, base } = SPACING
  const gaps = starts.slice(1).map((start, at) => Math.max(0, start - (starts[at] ?? start)) / 1000)
  const longest = Math.max(...gaps) || 1
  return gaps.map((gap, at) => [
    gaps.length === 1 ? (left + right) / 2 : left + ((right - left) * at) / (gaps.length - 1),
    base - ((base - top) * gap) / longest,
  ])
}
