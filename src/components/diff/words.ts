/*
 * Splits two lines into runs of blanks and of other characters, aligns them, and gathers one list
 * of segments per line.
 */
import { align, type Change } from './align.ts'

export interface WordSegment {
  k: Change
  s: string
}

const MAX_PAIRS = 20_000

/** What changed inside a line: the pieces of the old one, and those of the new one. */
export function wordDiff(oldLine: string, newLine: string): { del: WordSegment[]; add: WordSegment[] } {
  const before = oldLine.match(/\s+|\S+/g) ?? []
  const after = newLine.match(/\s+|\S+/g) ?? []
  // Bounds the work of aligning: 150 by 150 pieces make 22,500 pairs, so both lines count as
  // changed whole.
  if (before.length * after.length > MAX_PAIRS) {
    return { del: [{ k: 'del', s: oldLine }], add: [{ k: 'add', s: newLine }] }
  }
  const del: WordSegment[] = []
  const add: WordSegment[] = []
  align(before, after, (change, text) => {
    if (change !== 'add') append(del, change, text)
    if (change !== 'del') append(add, change, text)
  })
  return { del, add }
}

function append(segments: WordSegment[], k: Change, s: string): void {
  const last = segments.at(-1)
  // Neighbours of one kind grow into one segment.
  if (last?.k === k) last.s += s
  else segments.push({ k, s })
}
