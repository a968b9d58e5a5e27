import { isFilled } from './compareLines.ts'
import { lineEdit } from './lineEdit.ts'
import { findPlaces } from './places.ts'
import { type Rewrite, rewrite } from './rewrite.ts'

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
 * all, whole lines are compared, first without regard to blanks and quotation marks, then with regard to small slips.
 */
export function tolerantReplace(
  text: string,
  oldString: string,
  newString: string,
  replaceAll = false,
): ReplaceResult {
  if (oldString === '') return refused('old_string is empty.')
  // Whoever reads a file sees its line breaks, but not of which kind they are.
  const copies = [oldString, withBreaks(oldString, '\r\n'), withBreaks(oldString, '\n')]
  const copy = copies.find((each) => text.includes(each))
  if (copy === undefined) return replaceLines(text, oldString, newString, replaceAll)

  const [first = '', ...rest] = text.split(copy)
  if (rest.length > 1 && !replaceAll)
    return refused(
      `old_string matches ${rest.length} places — add surrounding context or set replace_all=true.`,
    )
  // Whoever sends line breaks of another kind than those that are there wants to change them.
  const isMeant =
    copy === oldString &&
    (withBreaks(oldString, '\n') === withBreaks(newString, '\n') ||
      (oldString.includes('\n') && newString.includes('\r\n')))
  let updated = first
  for (const part of rest) {
    const lineBreak = isMeant ? undefined : (breakOf(copy) ?? breakOf(part) ?? breakOf(updated))
    updated += (lineBreak ? withBreaks(newString, lineBreak) : newString) + part
  }
  const startLine = countLines(first)
  return {
    ok: true,
    updated,
    method: 'exact',
    occurrences: rest.length,
    startLine,
    endLine: startLine + countLines(oldString) - 1,
  }
}

const countLines = (text: string): number => text.split('\n').length

const withBreaks = (text: string, lineBreak: string): string => text.replace(/\r?\n/g, lineBreak)

const breakOf = (text: string): string | undefined => /\r?\n/.exec(text)?.[0]

function replaceLines(
  text: string,
  oldString: string,
  newString: string,
  replaceAll: boolean,
): ReplaceResult {
  if (!isFilled(oldString)) return refused('old_string is empty after normalization.')
  // The byte-order mark belongs to the file and not to its first line.
  const mark = text.startsWith('\uFEFF') ? '\uFEFF' : ''
  const isMarkGone = oldString.startsWith(mark) && !newString.startsWith(mark)
  const edit = lineEdit(oldString.replace(mark, ''), newString.replace(mark, ''))
  // Every line keeps its carriage return, so that joining them gives the same file again.
  const lines = text.slice(mark.length).split('\n')
  const { places, method } = findPlaces(lines, edit)
  if (places.length === 0)
    return refused(
      'old_string not found (even with whitespace/fuzzy tolerance). Re-read the file and copy old_string EXACTLY from the current content — do not paraphrase code.',
    )
  if (places.length > 1 && !replaceAll) {
    const shown = places.slice(0, 4).map(([start = 0]) => `line ${start + 1}`)
    return refused(
      `old_string is ambiguous (${shown.join(', ')} candidate matches at 100% similarity) — include more unique surrounding lines.`,
    )
  }

  const rewrites = withoutOverlaps(places.map((place) => rewrite(lines, place, edit)))
  for (const { start, length, lines: written } of rewrites.toReversed())
    lines.splice(start, length, ...written)
  const startLine = (rewrites[0]?.start ?? 0) + 1
  return {
    ok: true,
    updated: (isMarkGone ? '' : mark) + lines.join('\n'),
    method,
    occurrences: rewrites.length,
    startLine,
    ...(places.length === 1 && {
      endLine: Math.max(startLine, startLine + (rewrites[0]?.lines.length ?? 0) - 1),
    }),
  }
}

/** No line is replaced twice: of two places that share lines the upper one counts. */
function withoutOverlaps(rewrites: readonly Rewrite[]): Rewrite[] {
  let end = 0
  return rewrites.filter(({ start, length }) => {
    if (start < end) return false
    end = start + length
    return true
  })
}
