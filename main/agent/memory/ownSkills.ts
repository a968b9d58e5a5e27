import { createHash } from 'node:crypto'
import { readdirSync } from 'node:fs'
import { join } from 'node:path'
import { isRecord } from '../../../shared/base/isRecord.ts'
import { platform } from '../../platform/index.ts'
import { readFolderFile } from '../../services/files/folderFile.ts'
import { jsonStore } from '../../services/files/jsonStore.ts'
import { logLine } from '../../services/log/log.ts'

const MAX_BYTES = 2 * 1024 * 1024

/** The documents that this program has put into folders, by their real paths. No clone can bring such a list along. */
const written = jsonStore<Readonly<Record<string, unknown>>>(
  () => join(platform().paths.userData(), 'written-skills.json'),
  (raw) => (isRecord(raw) ? raw : null),
  () => ({}),
)

/** Said by whoever has just written a skill into a folder with the user's leave. It then needs no further consent. */
export function noteOwnSkill(workspace: string, slug: string): void {
  const skill = markOf(workspace, slug)
  try {
    if (skill) written.change((marks) => ({ ...marks, [skill.path]: skill.mark }))
  } catch (error) {
    logLine('warn', 'skills', `The folder is going to ask for trust in ${slug}: ${error}`)
  }
}

/** Whether a skill of the folder is as this program has left it. */
export const isOwnSkill = (workspace: string, slug: string): boolean => isOwn(markOf(workspace, slug))

/** Whether anybody else had a hand in the skills of a folder. */
export function hasForeignSkills(workspace: string): boolean {
  const marks = slugsIn(workspace).map((slug) => markOf(workspace, slug))
  return marks.some((skill) => skill !== null && !isOwn(skill))
}

type Marked = { path: string; mark: string } | null

const isOwn = (skill: Marked): boolean => skill !== null && written.read()[skill.path] === skill.mark

/** Another one as soon as a letter has changed, such as by a pull. */
function markOf(workspace: string, slug: string): Marked {
  const file = readFolderFile(workspace, join('.varova', 'skills', slug, 'SKILL.md'), MAX_BYTES)
  return file && { path: file.path, mark: createHash('sha256').update(file.bytes).digest('hex') }
}

function slugsIn(workspace: string): string[] {
  try {
    return readdirSync(join(workspace, '.varova', 'skills'))
  } catch {
    return []
  }
}
