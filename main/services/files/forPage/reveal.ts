import { stat } from 'node:fs/promises'
import { platform } from '../../../platform/index.ts'
import { assertSafeExistingRoot } from '../guards.ts'

/** Whether the page may offer to open a path: it names a file of the workspace, wherever links may lead. */
export async function isFile(path: string): Promise<boolean> {
  try {
    return (await stat(await assertSafeExistingRoot(path))).isFile()
  } catch {
    return false
  }
}

/** Shows a file of the workspace in the system's file manager. */
export async function revealFile(path: string): Promise<boolean> {
  return (await isFile(path)) && (await platform().reveal(path)).ok
}
