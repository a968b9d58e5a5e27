import { carryOver } from './carryOver.ts'
import { isFilled, type LinePair, plainQuotes, similarity } from './compareLines.ts'
import { indentOf, indentTranslator } from './indent.ts'

/** How like an old line a new one has to be to count as that line, changed. */
const MIN_SIMILARITY = 0.5

/**
 * Writes new lines as the file would have them. The lines that were found tell how the sent ones are to be read: their
 * indentation, their quotation marks and their slips. `replaced` are those whose place the new lines take.
 */
export function newLineWriter(
  pairs: readonly LinePair[],
  newLines: readonly string[],
  file: readonly string[],
): (lines: readonly string[], replaced: readonly LinePair[]) => string[] {
  const filled = pairs.filter(({ sent }) => isFilled(sent))
  const inFile = new Map(filled.map(({ sent, found }) => [sent, found]))
  const indent = indentTranslator(filled, newLines, file)
  const areQuotesPlain =
    filled.some(({ sent }) => sent !== plainQuotes(sent)) &&
    filled.every(({ found }) => found === plainQuotes(found))
  const spell = areQuotesPlain ? plainQuotes : (text: string) => text

  const write = (line: string, origin: LinePair | undefined): string => {
    if (!isFilled(line)) return ''
    const moved = inFile.get(line)
    if (moved !== undefined) return moved
    const body = bodyOf(line)
    const isSame = !origin || bodyOf(origin.sent) === bodyOf(origin.found)
    const text = isSame ? spell(body) : carryOver(bodyOf(origin.sent), body, bodyOf(origin.found), spell)
    return indent(indentOf(line)) + text
  }
  return (lines, replaced) =>
    lines.map((line, index) =>
      write(line, replaced.length === lines.length ? replaced[index] : mostSimilar(line, replaced)),
    )
}

const bodyOf = (line: string): string => line.slice(indentOf(line).length)

function mostSimilar(line: string, pairs: readonly LinePair[]): LinePair | undefined {
  return pairs
    .filter(({ sent, found }) => bodyOf(sent) !== bodyOf(found))
    .map((pair) => ({ pair, score: similarity(pair.sent.trim(), line.trim(), MIN_SIMILARITY) }))
    .filter(({ score }) => score > 0)
    .toSorted((a, b) => b.score - a.score)[0]?.pair
}
