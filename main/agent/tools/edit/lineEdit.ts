import { diffArrays } from 'diff'
import { isFilled } from './compareLines.ts'

/** What an edit asks for, line by line. */
export interface LineEdit {
  oldLines: readonly string[]
  newLines: readonly string[]
  /** In their order: old lines that go, new ones that come, and those that stand in both. */
  steps: readonly { added: boolean; removed: boolean; value: readonly string[] }[]
}

/** With more changed lines two texts count as wholly different, because comparing them would take too long. */
const MAX_CHANGES = 2000

export function lineEdit(oldString: string, newString: string): LineEdit {
  const [oldLines, newLines] = withoutCommonEdges(oldString.split(/\r?\n/), newString.split(/\r?\n/))
  const steps = diffArrays(oldLines, newLines, { maxEditLength: MAX_CHANGES }) ?? [
    { removed: true, added: false, value: oldLines },
    { removed: false, added: true, value: newLines },
  ]
  return { oldLines, newLines, steps }
}

/** Blank lines that both texts begin with say nothing, nor does what is behind the last line break. */
function withoutCommonEdges(oldLines: string[], newLines: string[]): [string[], string[]] {
  if (oldLines.at(-1) === '') {
    oldLines.pop()
    if (newLines.at(-1) === '') newLines.pop()
  }
  const isBlank = (lines: string[], index: number) => index < lines.length && !isFilled(lines[index])
  let blanks = 0
  while (isBlank(oldLines, blanks) && isBlank(newLines, blanks)) blanks++
  return [oldLines.slice(blanks), newLines.slice(blanks)]
}
