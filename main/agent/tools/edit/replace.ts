import { findWindows, type Window } from './windows.ts'

export interface Replaced {
  ok: true
  /** The whole new text. */
  updated: string
  method: 'exact' | 'normalized' | 'fingerprint'
  occurrences: number
  /** From 1: where the first replaced place begins. */
  startLine: number
  /** Where it ends: in the old text after an exact match, else in the new one. */
  endLine?: number
}

export type ReplaceResult = Replaced | { ok: false; error: string }

const refused = (error: string): ReplaceResult => ({ ok: false, error })

/**
 * Replaces a text that a model has copied from a file. Taken literally it must occur once; if it doesn't occur at
 * all, whole lines are compared, first without regard to blanks, then with regard to small slips.
 */
export function tolerantReplace(
  text: string,
  oldString: string,
  newString: string,
  replaceAll = false,
): ReplaceResult {
  if (oldString === '') return refused('old_string is empty.')
  const parts = text.split(oldString)
  const occurrences = parts.length - 1
  if (occurrences === 0) return replaceLines(text, oldString, newString, replaceAll)
  if (occurrences > 1 && !replaceAll)
    return refused(
      `old_string matches ${occurrences} places — add surrounding context or set replace_all=true.`,
    )
  const startLine = countLines(parts[0] ?? '')
  return {
    ok: true,
    updated: parts.join(newString),
    method: 'exact',
    occurrences,
    startLine,
    endLine: startLine + countLines(oldString) - 1,
  }
}

const countLines = (text: string): number => text.split('\n').length

function replaceLines(
  text: string,
  oldString: string,
  newString: string,
  replaceAll: boolean,
): ReplaceResult {
  const eol = /^[^\n]*\r\n/.test(text) ? '\r\n' : '\n'
  const lines = text.split(eol === '\n' ? '\n' : /\r?\n/)
  const oldLines = linesOf(oldString)
  const first = oldLines.findIndex(isFilled)
  if (first < 0) return refused('old_string is empty after normalization.')
  const last = oldLines.findLastIndex(isFilled)

  const found = findWindows(lines, oldLines.filter(isFilled))
  const { windows } = found
  if (windows.length === 0)
    return refused(
      'old_string not found (even with whitespace/fuzzy tolerance). Re-read the file and copy old_string EXACTLY from the current content — do not paraphrase code.',
    )
  if (windows.length > 1 && !replaceAll) {
    const places = windows.slice(0, 4).map(({ start }) => `line ${start + 1}`)
    return refused(
      `old_string is ambiguous (${places.join(', ')} candidate matches at 100% similarity) — include more unique surrounding lines.`,
    )
  }

  // Blank lines around the old text are not matched, so those that the new text repeats are not inserted.
  const newLines = dropEdges(linesOf(newString), first, oldLines.length - 1 - last)
  const places = withoutOverlaps(windows)
  const isTabbed = usesTabs(lines)
  for (const { start, length } of places.toReversed()) {
    const shift = indentWidth(lines[start] ?? '') - indentWidth(oldLines[first] ?? '')
    lines.splice(start, length, ...newLines.map((line) => shiftIndent(line, shift, isTabbed)))
  }
  const startLine = (places[0]?.start ?? 0) + 1
  return {
    ok: true,
    updated: lines.join(eol),
    method: found.method,
    occurrences: places.length,
    startLine,
    ...(windows.length === 1 && { endLine: Math.max(startLine, startLine + newLines.length - 1) }),
  }
}

const linesOf = (text: string): string[] => text.split(/\r?\n/)
const isFilled = (line: string): boolean => line.trim() !== ''

/** Drops at most so many blank lines at the start and at the end. */
function dropEdges(lines: string[], atStart: number, atEnd: number): string[] {
  const first = lines.findIndex(isFilled)
  const start = Math.min(atStart, first < 0 ? lines.length : first)
  const blankAtEnd = lines.length - 1 - Math.max(lines.findLastIndex(isFilled), start - 1)
  return lines.slice(start, lines.length - Math.min(atEnd, blankAtEnd))
}

/** No line is replaced twice: of two places that share lines the upper one counts. */
function withoutOverlaps(windows: readonly Window[]): Window[] {
  let end = 0
  return windows.filter(({ start, length }) => {
    if (start < end) return false
    end = start + length
    return true
  })
}

const TAB_WIDTH = 4

function usesTabs(lines: readonly string[]): boolean {
  const tabbed = lines.filter((line) => line.startsWith('\t')).length
  return tabbed > lines.filter((line) => line.startsWith(' '.repeat(TAB_WIDTH))).length
}

function indentWidth(line: string): number {
  const [indent = ''] = /^[ \t]*/.exec(line) ?? []
  return indent.replaceAll('\t', ' '.repeat(TAB_WIDTH)).length
}

/** Moves a line to the right, or with a negative shift to the left. */
function shiftIndent(line: string, shift: number, isTabbed: boolean): string {
  if (!isFilled(line)) return ''
  const width = Math.max(0, indentWidth(line) + shift)
  const tabs = isTabbed ? Math.floor(width / TAB_WIDTH) : 0
  return '\t'.repeat(tabs) + ' '.repeat(width - tabs * TAB_WIDTH) + line.replace(/^[ \t]+/, '')
}
