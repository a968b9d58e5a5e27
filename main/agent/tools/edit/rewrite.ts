import { isFilled } from './compareLines.ts'
import type { LineEdit } from './lineEdit.ts'
import { newLineWriter } from './newLines.ts'
import type { Place } from './places.ts'

/** Lines of a file, from `start` on, and what stands there instead. */
export interface Rewrite {
  start: number
  length: number
  lines: string[]
}

/**
 * Writes into a place only what differs between the old and the new text: a line that stands in both stays as the
 * file has it. The file's lines carry their carriage returns.
 */
export function rewrite(
  file: readonly string[],
  place: Place,
  { oldLines, newLines, steps }: LineEdit,
): Rewrite {
  const found = findBlanks(file, place, oldLines)
  const pairs = oldLines.map((sent, index) => ({
    sent,
    found: withReturn(file[found[index] ?? -1] ?? '', ''),
  }))
  const write = newLineWriter(pairs, newLines, file)
  const start = found.find((line) => line !== undefined) ?? 0
  const lines: string[] = []
  /** The next line of the file, the next old one, and the first of those that went last. */
  let [next, at, gone] = [start, 0, 0]
  for (const { added, removed, value } of steps) {
    if (added) {
      const end = returnAt(file, next - 1)
      lines.push(...write(value, pairs.slice(gone, at)).map((line) => line + end))
      continue
    }
    const those = found.slice(at, at + value.length).filter((line) => line !== undefined)
    gone = removed ? at : at + value.length
    at += value.length
    const [first, last] = [those[0], those.at(-1)]
    if (first === undefined || last === undefined) continue
    // Blank lines that were not sent go only with removed lines on both sides.
    lines.push(...file.slice(next, removed ? first : last + 1))
    next = last + 1
  }
  return { start, length: next - start, lines: next === file.length ? asLastLines(lines, file) : lines }
}

const withReturn = (line: string, end: string): string => line.replace(/\r?$/, end)

/** How a line ends. The last one has no line break, so the one above tells. */
function returnAt(file: readonly string[], line: number): string {
  return file[Math.max(0, Math.min(line, file.length - 2))]?.endsWith('\r') ? '\r' : ''
}

/** The file's line for each old one. A blank line may have none. */
function findBlanks(
  file: readonly string[],
  place: Place,
  oldLines: readonly string[],
): (number | undefined)[] {
  const isBlank = (line: number) => line >= 0 && line < file.length - 1 && !isFilled(file[line])
  const filled = place.values()
  const found: (number | undefined)[] = []
  for (const line of oldLines) {
    const below = (found.at(-1) ?? Number.NaN) + 1
    found.push(isFilled(line) ? filled.next().value : isBlank(below) ? below : undefined)
  }
  for (let index = oldLines.findIndex(isFilled) - 1; index >= 0; index--) {
    const above = (found[index + 1] ?? Number.NaN) - 1
    found[index] = isBlank(above) ? above : undefined
  }
  return found
}

/** No line break follows the last line of a file, but one follows each line before it. */
function asLastLines(lines: readonly string[], file: readonly string[]): string[] {
  if (lines.length === 0) return ['']
  const end = returnAt(file, file.length)
  return lines.map((line, index) => withReturn(line, index < lines.length - 1 ? end : ''))
}
