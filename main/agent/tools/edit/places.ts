import { comparable, similarity } from './compareLines.ts'
import type { LineEdit } from './lineEdit.ts'

/** Where a text stands in a file: the index of the file's line for each of its lines that isn't blank. */
export type Place = readonly number[]

const MAX_PLACES = 16
/** Blank lines that the file may have in between, beyond those that were sent. */
const MAX_BLANKS = 2
const FINGERPRINT_MAX_FILE_LINES = 6000
const FINGERPRINT_MAX_TARGET_LINES = 160
const MIN_SIMILARITY = 0.9
/** Comparing so much takes half a second. A text that needs more is not found. */
const MAX_WORK = 50_000_000

/** Where a file holds the old lines of an edit, from the top. At least one of them must not be blank. */
export function findPlaces(
  fileLines: readonly string[],
  edit: LineEdit,
): { places: Place[]; method: 'normalized' | 'fingerprint' } {
  const [file, sent] = [fileLines.map(comparable), edit.oldLines.map(comparable)]
  const filled = filledOf(sent)
  const target = filled.map((index) => sent[index] ?? '')
  const maxLength = lengthOf(filled) + MAX_BLANKS
  let work = 0
  const scan = (fits: LineMatch, cost: (line: string, wanted: string) => number) => {
    const runs = findRuns(file, target, (line, wanted) => {
      work += cost(line, wanted)
      return work <= MAX_WORK && fits(line, wanted)
    })
    // Of an unfinished search nobody knows whether a place is the only one.
    return work > MAX_WORK ? [] : runs.filter((place) => lengthOf(place) <= maxLength)
  }

  const equal = scan(
    (line, wanted) => line === wanted,
    () => 1,
  )
  const isSmall = file.length <= FINGERPRINT_MAX_FILE_LINES && target.length <= FINGERPRINT_MAX_TARGET_LINES
  if (equal.length > 0 || !isSmall) return { places: equal.slice(0, MAX_PLACES), method: 'normalized' }

  const goes = edit.steps.flatMap(({ added, removed, value }) => (added ? [] : value.map(() => removed)))
  const similar = scan(isSlipOf, (line, wanted) => 1 + (line.length * wanted.length) / 32).filter((place) => {
    const lines = place.map((at) => file[at] ?? '')
    // What is to be changed has to be there, and so has a line that tells this place from others.
    const isThere = lines.every(
      (line, index) =>
        !goes[filled[index] ?? 0] || withoutBlanks(line) === withoutBlanks(target[index] ?? ''),
    )
    return isThere && lines.some((line, index) => line === target[index] && wordsOf(line) !== '')
  })
  return { places: similar.slice(0, MAX_PLACES), method: 'fingerprint' }
}

type LineMatch = (line: string, wanted: string) => boolean

/** A slip is made in blanks and signs. Other words, however alike, are those of another place. */
const isSlipOf: LineMatch = (line, wanted) =>
  line === wanted ||
  (cutBefore(wanted) === undefined &&
    similarity(line, wanted, MIN_SIMILARITY) > 0 &&
    wordsOf(line) === wordsOf(wanted))

/** What stands before the dots of a cut line. `const a = ...` could go on in any way. */
export function cutBefore(line: string): string | undefined {
  const dots = ['...', '…'].find((each) => line.endsWith(each))
  return dots && line.slice(0, -dots.length).trimEnd()
}

const wordsOf = (line: string): string => line.replace(/[^\p{L}\p{M}\p{N}_]+/gu, ' ').trim()
const withoutBlanks = (line: string): string => line.replaceAll(' ', '')

const filledOf = (lines: readonly string[]): number[] =>
  [...lines.keys()].filter((index) => lines[index] !== '')

const lengthOf = (place: Place): number => (place.at(-1) ?? 0) - (place[0] ?? 0) + 1

function findRuns(file: readonly string[], target: readonly string[], fits: LineMatch): Place[] {
  const filled = filledOf(file)
  const runs: Place[] = []
  for (let start = 0; start + target.length <= filled.length; start++) {
    if (target.every((wanted, index) => fits(file[filled[start + index] ?? 0] ?? '', wanted)))
      runs.push(filled.slice(start, start + target.length))
  }
  return runs
}
