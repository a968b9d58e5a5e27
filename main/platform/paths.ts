import { readFileSync } from 'node:fs'
import { homedir, tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { fileURLToPath } from 'node:url'

/** The user's home dot-folder: `VAROVA_HOME`, else `PLIMO_HOME`, else `~/.varova`. Empty counts as unset. */
function homeDotFolder(env: NodeJS.ProcessEnv = process.env): string {
  return env.VAROVA_HOME || env.PLIMO_HOME || join(homedir(), '.varova')
}

/** Where a run without a desktop keeps its records: never in the user's own project. */
export function headlessUserData(env: NodeJS.ProcessEnv = process.env): string {
  return env.VAVEDI_TEST_USERDATA || homeDotFolder(env)
}

/** The folders that are the same with and without a window. */
export const commonPaths = {
  appData,
  home: () => homedir(),
  dotFolder: () => homeDotFolder(),
  downloads,
  temp: () => tmpdir(),
  resources,
}

function appData(): string {
  if (process.platform === 'darwin') return join(homedir(), 'Library', 'Application Support')
  if (process.platform === 'win32') return process.env.APPDATA || join(homedir(), 'AppData', 'Roaming')
  return process.env.XDG_CONFIG_HOME || join(homedir(), '.config')
}

/** On Linux the folder carries a name in the user's language. */
function downloads(): string {
  try {
    const folders = readFileSync(join(appData(), 'user-dirs.dirs'), 'utf8')
    const named = /^XDG_DOWNLOAD_DIR="(.+)"$/m.exec(folders)?.[1]
    if (named) return named.replace('$HOME', homedir())
  } catch {
    // Every other desktop has the English name on disk.
  }
  return join(homedir(), 'Downloads')
}

/** `resources/` of the program: beside `dist/` when built, beside `main/` when run from source. */
function resources(): string {
  return join(dirname(fileURLToPath(import.meta.url)), '..', '..', 'resources')
}
