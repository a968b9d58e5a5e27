import { comparable, isFilled, similarity } from './compareLines.ts'
import { cutBefore } from './places.ts'

const MAX_TARGETS = 8
const MAX_FILE_LINES = 5000
const MAX_LINE_CHARS = 400
const MIN_SIMILARITY = 0.3
const SHOWN_CHARS = 160
const SHOWN_LINES = 3

/** What to add to a failure: the lines of a file that come nearest to a text that is not in it. Empty when none does. */
export function closestLineHint(text: string, oldString: string): string {
  const lines = text.split('\n').map((line) => line.trim())
  if (lines.length > MAX_FILE_LINES) return ''
  const sent = oldString.split('\n').filter(isFilled).map(comparable)
  const present = new Set(lines.map(comparable))
  const missing = sent.filter((line) => !present.has(line))
  // Lines that the file has say only where the place would be: they count when nothing else comes near.
  const ranked =
    [missing, sent].map((targets) => rank(lines, targets)).find((found) => found.length > 0) ?? []

  const taken: typeof ranked = []
  for (const found of ranked) {
    if (taken.length === SHOWN_LINES) break
    if (taken.every(({ number }) => Math.abs(number - found.number) >= 2)) taken.push(found)
  }
  if (taken.length === 0) return ''
  const shown = taken.map(
    ({ number, line }) => `line ${number}: ${JSON.stringify(line.slice(0, SHOWN_CHARS))}`,
  )
  return `. Closest line${taken.length === 1 ? '' : 's'} in the current file: ${shown.join(' | ')}`
}

/** The lines that are like one of the targets, the most similar first. */
function rank(lines: readonly string[], targets: readonly string[]) {
  const wanted = targets.slice(0, MAX_TARGETS)
  return lines
    .map((line, index) => ({ number: index + 1, line }))
    .filter(({ line }) => line !== '' && line.length <= MAX_LINE_CHARS)
    .map((found) => ({
      ...found,
      score: Math.max(0, ...wanted.map((target) => lineSimilarity(found.line, target))),
    }))
    .filter(({ score }) => score >= MIN_SIMILARITY)
    .sort((a, b) => b.score - a.score)
}

/** From 0 to 1. A cut line means the one that begins like it. */
function lineSimilarity(line: string, target: string): number {
  const start = cutBefore(target)
  return start && comparable(line).startsWith(start) ? 1 : similarity(lowerCase(line), lowerCase(target))
}

const lowerCase = (line: string): string => comparable(line).toLowerCase().slice(0, MAX_LINE_CHARS)
