import { distance } from 'fastest-levenshtein'

const MAX_TARGETS = 8
const MAX_FILE_LINES = 5000
const MAX_LINE_CHARS = 400
const MIN_SIMILARITY = 0.3
const SHOWN_CHARS = 160
const SHOWN_LINES = 3

/** Names the lines of a file that come nearest to a text that is not in it; empty when none comes near. */
export function closestLineHint(text: string, oldString: string): string {
  const targets = oldString
    .split('\n')
    .map((line) => line.trim())
    .filter((line) => line !== '')
    .slice(0, MAX_TARGETS)
  const lines = text.split('\n')
  if (lines.length > MAX_FILE_LINES) return ''

  const ranked = lines
    .map((line, index) => ({ number: index + 1, line: line.trim() }))
    .filter(({ line }) => line !== '' && line.length <= MAX_LINE_CHARS)
    .map((found) => ({
      ...found,
      score: Math.max(0, ...targets.map((target) => lineSimilarity(found.line, target))),
    }))
    .filter(({ score }) => score >= MIN_SIMILARITY)
    .sort((a, b) => b.score - a.score)

  const taken: typeof ranked = []
  for (const found of ranked) {
    if (taken.length === SHOWN_LINES) break
    if (taken.every(({ number }) => Math.abs(number - found.number) >= 2)) taken.push(found)
  }
  if (taken.length === 0) return ''
  const shown = taken.map(
    ({ number, line }) => `line ${number}: ${JSON.stringify(line.slice(0, SHOWN_CHARS))}`,
  )
  return ` Closest line${taken.length === 1 ? '' : 's'} in the current file: ${shown.join(' | ')}.`
}

/** From 0 to 1, by the characters that would have to change. */
function lineSimilarity(a: string, b: string): number {
  const [first, second] = [comparable(a), comparable(b)]
  if (first === '' || second === '') return 0
  return 1 - distance(first, second) / Math.max(first.length, second.length)
}

const comparable = (line: string): string =>
  line.toLowerCase().replace(/\s+/g, ' ').trim().slice(0, MAX_LINE_CHARS)
