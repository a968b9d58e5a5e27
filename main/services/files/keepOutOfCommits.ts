import { mkdirSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { appendLines } from '../log/appendLines.ts'
import { readFolderFile } from './folderFile.ts'
import { filePlaceInside } from './placeInside.ts'

const LIST = join('.varova', '.gitignore')

/** Adds lines to the list of what git leaves alone in a `.varova`, unless one of them is there already. */
export function keepOutOfCommits(workspace: string, lines: readonly string[]): void {
  const place = filePlaceInside(workspace, LIST)
  const present = readFolderFile(workspace, LIST)?.bytes.toString('utf8').split(/\r?\n/) ?? []
  if (lines.some((line) => present.includes(line))) return
  mkdirSync(dirname(place), { recursive: true })
  appendLines(place, `${lines.join('\n')}\n`)
}
