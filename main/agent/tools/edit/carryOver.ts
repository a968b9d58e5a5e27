import { type ChangeObject, diffArrays } from 'diff'

/** More changes than this are no slips any more, and would take long to find in a line without end. */
const LIMIT = { maxEditLength: 500 }

/**
 * Makes the change from an old line to a new one in the file's line, which differs from the old one by a slip. `spell`
 * writes what is new.
 */
export function carryOver(
  oldLine: string,
  newLine: string,
  fileLine: string,
  spell: (text: string) => string,
): string {
  const slips = diffArrays(partsOf(oldLine), partsOf(fileLine), LIMIT)
  const changes = diffArrays(partsOf(oldLine), partsOf(newLine), LIMIT)
  if (!slips || !changes) return spell(newLine)
  const inFile = partsInFile(slips)
  let at = 0
  let line = ''
  for (const { added, removed, value } of changes) {
    if (added) line += spell(value.join(''))
    else if (!removed) line += inFile.slice(at, at + value.length).join('')
    if (!added) at += value.length
  }
  return line
}

/** Words, runs of blanks and single signs. The empty part stands for the end of the line. */
const partsOf = (line: string): string[] => [...(line.match(/\s+|[\p{L}\p{M}\p{N}_]+|./gu) ?? []), '']

/** What the file has for each part of the old line. */
function partsInFile(slips: readonly ChangeObject<string[]>[]): string[] {
  const inFile: string[] = []
  /** The file's own parts go to those that they replace, else to the next one. */
  let replaced: number | null = null
  let inserted = ''
  for (const { added, removed, value } of slips) {
    if (removed) {
      replaced = inFile.length
      inFile.push(...value.map(() => ''))
    } else if (!added) {
      inFile.push(inserted + value[0], ...value.slice(1))
      inserted = ''
      replaced = null
    } else if (replaced === null) inserted = value.join('')
    else inFile[replaced] = value.join('')
  }
  return inFile
}
