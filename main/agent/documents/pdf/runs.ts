import bidiFactory from 'bidi-js'
import type { Direction } from '../text.ts'
import type { Face, Weight } from './fonts.ts'

/** A part of a line that is set from one font in one direction. */
export interface Run {
  text: string
  /** None has the character: the reader sees that something is missing. */
  face: Face | null
  direction: Direction
  /** From the left end of the line, both at size 1. */
  x: number
  width: number
}

type FaceFor = (char: string, weight: Weight) => Face | null

const bidi = bidiFactory()
const MISSING_WIDTH = 0.6

/** The runs of a line in the order in which it is read, each with its place. */
export function runsOf(line: string, direction: Direction, weight: Weight, faceFor: FaceFor): Run[] {
  const embedding = bidi.getEmbeddingLevels(line, direction)
  const mirrored = bidi.getMirroredCharactersMap(line, embedding.levels)
  const runs: (Run & { level: number })[] = []
  let at = 0
  for (const char of line) {
    const level = embedding.levels[at] ?? 0
    const shown = mirrored.get(at) ?? char
    at += char.length
    const face = faceFor(shown, weight)
    const last = runs.at(-1)
    if (last && last.face === face && last.level === level) last.text += shown
    else runs.push({ text: shown, face, level, direction: level % 2 ? 'rtl' : 'ltr', x: 0, width: 0 })
  }

  let x = 0
  for (const run of runs)
    run.width = run.face?.widthOf(run.text, run.direction) ?? [...run.text].length * MISSING_WIDTH
  for (const run of fromLeft(runs)) {
    run.x = x
    x += run.width
  }
  return runs
}

/** From the highest level down, whatever lies at least as deep is turned round. */
function fromLeft<T extends { level: number }>(runs: readonly T[]): T[] {
  const ordered = [...runs]
  const deepest = Math.max(0, ...runs.map(({ level }) => level))
  for (let level = deepest; level > 0; level--)
    for (let start = 0; start < ordered.length; start++) {
      let end = start
      while ((ordered[end]?.level ?? -1) >= level) end++
      if (end > start) ordered.splice(start, end - start, ...ordered.slice(start, end).reverse())
      start = end
    }
  return ordered
}
