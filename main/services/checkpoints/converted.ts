import { lstat, readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { mapLimited } from '../../../shared/base/async.ts'
import { linesOf, namesIn } from './coverage.ts'
import type { RunGit } from './ownIndex.ts'

/** Files looked at at the same time. */
const LOOKS = 16
/** As far as git looks for a zero, which no text has. */
const LOOKED_THROUGH = 8000

export interface Changed {
  name: string
  /** Its mode and content in the new tree. */
  mode: string
  blob: string
}

/** What `diff-tree -z` prints: for each file `:<old mode> <mode> <old blob> <blob> <status>`, and its name. */
export function changedIn(differences: string): Changed[] {
  const fields = namesIn(differences)
  return fields.flatMap((field, at) => {
    const [, mode = '', , blob = ''] = field.split(' ')
    return at % 2 === 0 ? [{ name: fields[at + 1] ?? '', mode, blob }] : []
  })
}

/** The changed files that git would not give back as they are, mostly because it has line ends of its own for them. */
export async function converted(
  run: RunGit,
  workspace: string,
  changed: readonly Changed[],
): Promise<string[]> {
  const files = changed.filter(({ mode }) => mode.startsWith('100'))
  if (files.length === 0) return []
  const [sizes, isWrittenAsCrlf] = await Promise.all([
    run(['cat-file', '--batch-check=%(objectsize)'], files.map(({ blob }) => `${blob}\n`).join('')),
    crlfTest(
      run,
      files.map(({ name }) => name),
    ),
  ])
  const kept = sizes.split('\n').map(Number)
  const found = await mapLimited([...files.entries()], LOOKS, async ([at, { name }]) => {
    const path = join(workspace, name)
    // Gone since git has read it: there is nothing left to compare.
    const now = await lstat(path).catch(() => null)
    if (!now) return false
    // What git takes in another form has another size there.
    const isOther = now.size !== kept[at]
    return isOther || (isWrittenAsCrlf(at) && hasBareLineFeed(await readFile(path)))
  })
  return files.flatMap(({ name }, at) => (found[at] ? [name] : []))
}

/** Which of these files may get a carriage return before each line feed when git writes them. */
async function crlfTest(run: RunGit, names: readonly string[]): Promise<(at: number) => boolean> {
  // Git calls it a failure when nothing is set.
  const settings = await run(['config', '--get-regexp', '^core\\.(autocrlf|eol)$']).catch(() => '')
  if (process.platform === 'win32' || /^core\.(?:autocrlf (?:true|yes|on|1)|eol crlf)$/im.test(settings))
    return () => true
  // Three fields for each file: its name, the attribute, the value.
  const fields = (await run(['check-attr', '-z', '--stdin', 'eol'], linesOf(names))).split('\0')
  return (at) => fields[3 * at + 2] === 'crlf'
}

function hasBareLineFeed(bytes: Buffer): boolean {
  if (bytes.subarray(0, LOOKED_THROUGH).includes(0)) return false
  for (let at = bytes.indexOf('\n'); at !== -1; at = bytes.indexOf('\n', at + 1))
    if (bytes[at - 1] !== 13) return true
  return false
}
