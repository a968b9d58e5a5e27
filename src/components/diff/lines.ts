import { align, type Change } from './align.ts'
import type { WordSegment } from './words.ts'

export interface DiffRow {
  kind: Change
  /** Line numbers from 1; the one is missing in an added row, the other in a deleted one. */
  oldNo?: number
  newNo?: number
  text: string
  /** The words that changed, in a row that has a counterpart. */
  segs?: WordSegment[]
}

/** Above this many pairs of lines nothing is compared: all of the old text goes, all of the new one comes. */
const MAX_PAIRS = 4_000_000

export function lineDiff(oldText: string, newText: string): DiffRow[] {
  const before = splitLines(oldText)
  const after = splitLines(newText)
  const rows: DiffRow[] = []
  let oldNo = 0
  let newNo = 0
  const emit = (kind: Change, text: string) => {
    if (kind !== 'add') oldNo += 1
    if (kind !== 'del') newNo += 1
    rows.push({ kind, ...(kind !== 'add' && { oldNo }), ...(kind !== 'del' && { newNo }), text })
  }
  if (before.length * after.length > MAX_PAIRS) {
    for (const line of before) emit('del', line)
    for (const line of after) emit('add', line)
  } else {
    align(before, after, emit)
  }
  return rows
}

/** The empty piece after a final line break is no line. */
export function splitLines(text: string): string[] {
  const lines = text.split('\n')
  return lines.at(-1) === '' ? lines.slice(0, -1) : lines
}

/**
 * How many lines came and went, whatever their order: quick, and good enough for the head of a card. Nothing when no
 * line changed.
 */
export function lineChangeCounts(oldText: string, newText: string): { add: number; del: number } | undefined {
  const balance = new Map<string, number>()
  const count = (text: string, by: number) => {
    for (const line of splitLines(text)) balance.set(line, (balance.get(line) ?? 0) + by)
  }
  count(newText, 1)
  count(oldText, -1)
  let add = 0
  let del = 0
  for (const surplus of balance.values()) {
    if (surplus > 0) add += surplus
    else del -= surplus
  }
  return add || del ? { add, del } : undefined
}
