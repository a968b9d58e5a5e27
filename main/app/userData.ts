import { accessSync, constants, cpSync, existsSync, lstatSync, mkdirSync, renameSync } from 'node:fs'
import { dirname, join, relative } from 'node:path'
import { messageOf } from '../../shared/base/messageOf.ts'
import { platform } from '../platform/index.ts'

const NAME = 'VAVEDI'
/** Folders of earlier versions. The first one with settings is taken over. */
const LEGACY_NAMES = ['Varova', 'varova']

/** Settles where the program keeps its records, before anything asks. Failing that, the desktop's own folder serves. */
export function pinStableUserData(): void {
  try {
    const appData = platform().paths.appData()
    const folder = join(appData, NAME)
    needFolder(folder)
    platform().setUserData(folder)
    if (existsSync(join(folder, 'settings.json'))) return
    const legacy = LEGACY_NAMES.map((name) => join(appData, name)).find((old) =>
      existsSync(join(old, 'settings.json')),
    )
    if (legacy) takeOver(legacy, folder)
  } catch {
    // The log is not open yet.
  }
}

/** Where nothing can be written, not even the browser starts. */
export async function refuseWithoutUserData(): Promise<void> {
  const folder = platform().paths.userData()
  try {
    needFolder(folder)
  } catch (error) {
    await platform().errorBox(
      'VAVEDI — installation problem',
      `VAVEDI can't write to its folder ${folder} (${messageOf(error)}).`,
    )
    platform().exit(1)
  }
}

/** Throws unless the folder can be written to. Made level by level: Node.js never returns from below `/proc`. */
function needFolder(path: string): void {
  if (!existsSync(path)) {
    needFolder(dirname(path))
    mkdirSync(path)
  }
  accessSync(path, constants.W_OK)
}

/** The settings come last and in one piece: while they are missing, the next start copies again. */
function takeOver(legacy: string, folder: string): void {
  const copied = { recursive: true, force: false }
  cpSync(legacy, folder, {
    ...copied,
    filter: (source) => relative(legacy, source) !== 'settings.json' && isPlain(source),
  })
  const settings = join(folder, 'settings.json')
  cpSync(join(legacy, 'settings.json'), `${settings}.part`)
  renameSync(`${settings}.part`, settings)
}

/** A browser leaves sockets and dangling links in its profile; they can't be copied and would end the copy. */
function isPlain(path: string): boolean {
  const stat = lstatSync(path)
  return stat.isFile() || stat.isDirectory()
}
