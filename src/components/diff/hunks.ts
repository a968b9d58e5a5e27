import { type DiffRow, lineDiff } from './lines.ts'
import { wordDiff } from './words.ts'

export interface DiffHunk {
  /** As in a unified diff: "@@ -1,3 +1,3 @@". */
  header: string
  rows: DiffRow[]
}

export interface DiffHunks {
  hunks: DiffHunk[]
  /** Over the whole diff, not only what is shown. */
  add: number
  del: number
  truncated: boolean
}

/**
 * The changes with `context` lines around them. Hunks are shown whole, so the last one may go beyond `maxRows`.
 */
export function buildDiffHunks(
  oldText: string,
  newText: string,
  { context = 3, maxRows = 400 }: { context?: number; maxRows?: number } = {},
): DiffHunks {
  const rows = oldText === newText ? [] : lineDiff(oldText, newText)
  const ranges = rangesOf(rows, context)
  const hunks: DiffHunk[] = []
  let shown = 0
  for (const [start, end] of ranges) {
    if (shown >= maxRows) break
    const part = rows.slice(start, end + 1)
    hunks.push({ header: headerOf(part), rows: withWords(part) })
    shown += part.length
  }
  const count = (kind: DiffRow['kind']) => rows.filter((row) => row.kind === kind).length
  return { hunks, add: count('add'), del: count('del'), truncated: hunks.length < ranges.length }
}

/** First and last row of each hunk. What overlaps or touches is one. */
function rangesOf(rows: DiffRow[], context: number): [number, number][] {
  const ranges: [number, number][] = []
  rows.forEach((row, at) => {
    if (row.kind === 'ctx') return
    const start = Math.max(0, at - context)
    const end = Math.min(rows.length - 1, at + context)
    const last = ranges.at(-1)
    if (last && start <= last[1] + 1) last[1] = end
    else ranges.push([start, end])
  })
  return ranges
}

function headerOf(rows: DiffRow[]): string {
  const span = (side: 'oldNo' | 'newNo') => {
    const numbers = rows.flatMap((row) => row[side] ?? [])
    return `${numbers[0] ?? 0},${numbers.length}`
  }
  return `@@ -${span('oldNo')} +${span('newNo')} @@`
}

/** Marks the changed words where a deleted line is followed by its new form. */
function withWords(rows: DiffRow[]): DiffRow[] {
  return rows.map((row, at) => {
    const previous = rows[at - 1]
    const next = rows[at + 1]
    if (row.kind === 'del' && next?.kind === 'add' && row.text.trim() && next.text.trim()) {
      return { ...row, segs: wordDiff(row.text, next.text).del }
    }
    if (row.kind === 'add' && previous?.kind === 'del' && row.text.trim() && previous.text.trim()) {
      return { ...row, segs: wordDiff(previous.text, row.text).add }
    }
    return row
  })
}
