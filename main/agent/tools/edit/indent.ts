import { isFilled, type LinePair } from './compareLines.ts'

const TAB_WIDTH = 4

export const indentOf = (line: string): string => /^[ \t]*/.exec(line)?.[0] ?? ''

/**
 * Translates the indentation of new lines into the file's own. The lines that were found say how wide a level is on
 * either side; where they don't, the sent lines and the rest of the file do.
 */
export function indentTranslator(
  lines: readonly LinePair[],
  newLines: readonly string[],
  file: readonly string[],
): (indent: string) => string {
  const pairs = lines.map(({ sent, found }) => ({ sent: indentOf(sent), found: indentOf(found) }))
  const isSame = pairs.every(({ sent, found }) => sent === found)
  if (isSame && pairs.some(({ sent }) => sent !== '')) return (indent) => indent

  const byWidth = pairs.toSorted((a, b) => widthOf(a.sent) - widthOf(b.sent))
  const [least, most] = [byWidth[0], byWidth.at(-1)]
  if (!least || !most) return (indent) => indent
  const sentLines = [...lines.map(({ sent }) => sent), ...newLines]
  const isTabbed = usesTabs([lines.map(({ found }) => found), file, sentLines].find(isIndented) ?? [])
  const sentStep = widthOf(most.sent) - widthOf(least.sent)
  const foundStep = widthOf(most.found) - widthOf(least.found)
  const guess = isTabbed ? TAB_WIDTH / levelOf(sentLines) : 1
  const scale = sentStep > 0 && foundStep > 0 ? foundStep / sentStep : guess

  const known = new Map(pairs.toReversed().map(({ sent, found }) => [sent, found]))
  return (indent) =>
    known.get(indent) ??
    indentOfWidth(widthOf(least.found) + (widthOf(indent) - widthOf(least.sent)) * scale, isTabbed)
}

const isIndented = (lines: readonly string[]): boolean => lines.some((line) => /^[ \t]/.test(line))

function usesTabs(lines: readonly string[]): boolean {
  const tabbed = lines.filter((line) => line.startsWith('\t')).length
  return tabbed > lines.filter((line) => line.startsWith('  ')).length
}

const widthOf = (indent: string): number => indent.replaceAll('\t', ' '.repeat(TAB_WIDTH)).length

/** The smallest step between the indentations of these lines, but more than one blank. */
function levelOf(lines: readonly string[]): number {
  const widths = lines.filter(isFilled).map((line) => widthOf(indentOf(line)))
  const steps = widths.toSorted((a, b) => a - b).map((width, index, all) => width - (all[index - 1] ?? 0))
  return Math.min(...steps.filter((step) => step > 1), TAB_WIDTH)
}

function indentOfWidth(width: number, isTabbed: boolean): string {
  const columns = Math.max(0, Math.round(width))
  const tabs = isTabbed ? Math.floor(columns / TAB_WIDTH) : 0
  return '\t'.repeat(tabs) + ' '.repeat(columns - tabs * TAB_WIDTH)
}
