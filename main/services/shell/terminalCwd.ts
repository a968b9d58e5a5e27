import { realpath } from 'node:fs/promises'
import { resolve } from 'node:path'
import { platform } from '../../platform/index.ts'
import { assertSafeExistingRoot } from '../files/guards.ts'
import { confineActive } from '../files/roots.ts'

/** The real path of the folder that a terminal or a background process is to work in; the home folder when blank. */
export async function safeTerminalCwd(cwd: string, label = 'cwd'): Promise<string> {
  const folder = cwd.trim() ? cwd : platform().paths.home()
  const checked = confineActive() ? await assertSafeExistingRoot(folder, label) : resolve(folder)
  return realpath(checked).catch((error) => {
    throw new Error(`${label.toUpperCase()}_INVALID: ${error.message}`)
  })
}
