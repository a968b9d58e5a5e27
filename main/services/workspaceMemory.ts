import { join } from 'node:path'
import { takingTurns } from '../../shared/base/async.ts'
import { messageOf } from '../../shared/base/messageOf.ts'
import type { Reply } from '../../shared/bridge/member.ts'
import { assertSafePath, assertSafeWritePath } from './files/guards.ts'
import { isFolder } from './files/isFolder.ts'
import { placeInside } from './files/placeInside.ts'
import { readIfThere } from './files/readText.ts'
import { replaceFile } from './files/replaceFile.ts'
import { auditAppend } from './log/audit.ts'

const NAME = 'MEMORY.md'

/** Several remember things at the same time: each begins with what the one before has written. */
const inTurn = takingTurns()

/**
 * Changes what a workspace remembers. Whoever returns the text that they were given changes nothing; without a file
 * that is empty. Fails when the file is no text, or cannot be read or written: then it stays as it is.
 */
export const updateMemory = (workspace: string, change: (text: string) => string): Promise<void> =>
  inTurn(() => changeFile(workspace, change))

async function changeFile(workspace: string, change: (text: string) => string): Promise<void> {
  const path = await placeInside(workspace, NAME)
  const found = await readIfThere(path)
  if (found && !found.isEditable) throw new Error(`${NAME} is not a text in UTF-8`)
  const text = found?.text ?? ''
  const changed = change(text)
  if (changed !== text) await replaceFile(path, changed)
}

const NOT_FOUND = { ok: false, error: 'WORKSPACE_NOT_FOUND' } as const

/** For the page, which names the workspace. A file that is not there yet is empty. */
export async function readWorkspaceMemory(workspace: string): Promise<Reply<{ content: string }>> {
  let folder: string
  try {
    folder = assertSafePath(workspace.trim(), 'workspace')
  } catch {
    return NOT_FOUND
  }
  if (!(await isFolder(folder))) return NOT_FOUND
  try {
    return { ok: true, content: (await readIfThere(await placeInside(folder, NAME)))?.text ?? '' }
  } catch (error) {
    return { ok: false, error: messageOf(error) }
  }
}

/** Puts what the user has written in place of the file. */
export async function writeWorkspaceMemory(
  workspace: string,
  content: string,
): Promise<Reply<{ path: string }>> {
  let folder = ''
  try {
    folder = assertSafePath(workspace.trim(), 'workspace')
    if (!(await isFolder(folder))) return NOT_FOUND
    await assertSafeWritePath(join(folder, NAME))
  } catch (refusal) {
    const error = messageOf(refusal)
    auditAppend('fs_block', { op: 'memory_write', path: workspace.slice(0, 300), error })
    return folder ? { ok: false, error } : NOT_FOUND
  }
  try {
    await updateMemory(folder, () => content)
    return { ok: true, path: join(folder, NAME) }
  } catch (error) {
    return { ok: false, error: messageOf(error) }
  }
}
