/** A run of lines; `start` counts from 0. */
export interface Window {
  start: number
  length: number
}

type Method = 'normalized' | 'fingerprint'

const MAX_WINDOWS = 16
/** Blank lines that the file may have between the lines of the target. */
const MAX_BLANKS = 2
const FINGERPRINT_MAX_FILE_LINES = 6000
const FINGERPRINT_MAX_TARGET_LINES = 160
const MIN_SIMILARITY = 0.72

/** Where a file holds these lines, from the top. None of the target's lines may be blank. */
export function findWindows(
  fileLines: readonly string[],
  targetLines: readonly string[],
): { windows: Window[]; method: Method } {
  const lines = fileLines.map(normLine)
  const target = targetLines.map(normLine)
  const equal = scan(lines, target, (line, wanted) => line === wanted)
  const isSmall = lines.length <= FINGERPRINT_MAX_FILE_LINES && target.length <= FINGERPRINT_MAX_TARGET_LINES
  if (equal.length > 0 || !isSmall) return { windows: equal, method: 'normalized' }
  const similar = scan(lines, target, (line, wanted) => charBagSim(line, wanted) >= MIN_SIMILARITY)
  return { windows: similar, method: 'fingerprint' }
}

/** Runs of blanks count as one; at the ends they count as none. */
const normLine = (line: string): string => line.replace(/\s+/g, ' ').trim()

type LineMatch = (line: string, wanted: string) => boolean

function scan(lines: readonly string[], target: readonly string[], matches: LineMatch): Window[] {
  const windows: Window[] = []
  for (let start = 0; start < lines.length && windows.length < MAX_WINDOWS; start++) {
    const length = matchLength(lines, start, target, matches)
    if (length > 0) windows.push({ start, length })
  }
  return windows
}

/** How many lines from `start` on hold the whole target; 0 when they don't. */
function matchLength(
  lines: readonly string[],
  start: number,
  target: readonly string[],
  matches: LineMatch,
): number {
  let next = start
  for (const wanted of target) {
    while (next > start && lines[next] === '') next++
    const line = lines[next++]
    if (line === undefined || !matches(line, wanted)) return 0
  }
  const length = next - start
  return length <= target.length + MAX_BLANKS ? length : 0
}

/** The share of characters that two lines have in common, in whatever order. */
function charBagSim(a: string, b: string): number {
  if (a === b) return 1
  const left = new Map<string, number>()
  for (const char of a) left.set(char, (left.get(char) ?? 0) + 1)
  let common = 0
  for (const char of b) {
    const count = left.get(char) ?? 0
    if (count === 0) continue
    left.set(char, count - 1)
    common += char.length
  }
  return (2 * common) / (a.length + b.length)
}
