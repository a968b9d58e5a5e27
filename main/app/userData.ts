import { cpSync, existsSync, lstatSync, mkdirSync, renameSync } from 'node:fs'
import { join, relative } from 'node:path'
import { platform } from '../platform/index.ts'

const NAME = 'VAVEDI'
/** Folders of earlier versions. The first one with settings is taken over. */
const LEGACY_NAMES = ['Varova', 'varova']

/** Settles where the program keeps its records, before anything asks. Failing that, the desktop's own folder serves. */
export function pinStableUserData(): void {
  try {
    const appData = platform().paths.appData()
    const folder = join(appData, NAME)
    mkdirSync(folder, { recursive: true })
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
