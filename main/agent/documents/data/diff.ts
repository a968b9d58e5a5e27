/** Of the table below: 32 MB. */
const MAX_CELLS = 8_000_000

interface Operation {
  mark: ' ' | '-' | '+'
  line: string
}

/** The hunks of a unified diff; null for files that are too long to be compared line by line. */
export function diffLinesUnified(
  a: readonly string[],
  b: readonly string[],
  context: number,
): string[] | null {
  if ((a.length + 1) * (b.length + 1) > MAX_CELLS) return null
  const script = editScript(a, b)
  const regions = changedRegions(script, context)
  return regions.length === 0 ? ['(files are identical)'] : hunks(script, regions, context)
}

/** All lines of both files, by their longest common subsequence. Where two are as long, the one that deletes first. */
function editScript(a: readonly string[], b: readonly string[]): Operation[] {
  const width = b.length + 1
  /** At row i, column j: how many lines the rests of both files from there on have in common. */
  const common = new Uint32Array((a.length + 1) * width)
  const at = (i: number, j: number) => common[i * width + j] ?? 0
  for (let i = a.length - 1; i >= 0; i--)
    for (let j = b.length - 1; j >= 0; j--)
      common[i * width + j] = a[i] === b[j] ? at(i + 1, j + 1) + 1 : Math.max(at(i + 1, j), at(i, j + 1))

  const script: Operation[] = []
  let i = 0
  let j = 0
  while (i < a.length && j < b.length) {
    if (a[i] === b[j]) {
      script.push({ mark: ' ', line: a[i++] ?? '' })
      j++
    } else if (at(i + 1, j) >= at(i, j + 1)) script.push({ mark: '-', line: a[i++] ?? '' })
    else script.push({ mark: '+', line: b[j++] ?? '' })
  }
  for (const line of a.slice(i)) script.push({ mark: '-', line })
  for (const line of b.slice(j)) script.push({ mark: '+', line })
  return script
}

/** The first and last change of each hunk. Two share one when their context would touch. */
function changedRegions(script: readonly Operation[], context: number): { first: number; last: number }[] {
  const regions: { first: number; last: number }[] = []
  for (const [at, { mark }] of script.entries()) {
    if (mark === ' ') continue
    const region = regions.at(-1)
    if (region && at - region.last <= 2 * context + 1) region.last = at
    else regions.push({ first: at, last: at })
  }
  return regions
}

function hunks(
  script: readonly Operation[],
  regions: readonly { first: number; last: number }[],
  context: number,
): string[] {
  const lines: string[] = []
  let done = 0
  let [beforeA, beforeB] = [0, 0]
  for (const { first, last } of regions) {
    const start = Math.max(0, first - context)
    const passed = script.slice(done, start)
    beforeA += countIn(passed, '+')
    beforeB += countIn(passed, '-')
    const covered = script.slice(start, last + context + 1)
    const [countA, countB] = [countIn(covered, '+'), countIn(covered, '-')]
    lines.push(
      `@@ -${startOf(beforeA, countA)},${countA} +${startOf(beforeB, countB)},${countB} @@`,
      ...covered.map(({ mark, line }) => mark + line),
    )
    done = start + covered.length
    beforeA += countA
    beforeB += countB
  }
  return lines
}

/** The lines of one file are all but those that only the other has. */
const countIn = (script: readonly Operation[], otherOnly: '+' | '-'): number =>
  script.filter(({ mark }) => mark !== otherOnly).length

/** Of no lines, the number of the one before them. */
const startOf = (before: number, count: number): number => (count === 0 ? before : before + 1)
