import { homedir } from 'node:os'
import { join } from 'node:path'

/** The user's home dot-folder: `VAROVA_HOME`, else `PLIMO_HOME`, else `~/.varova`. Empty counts as unset. */
export function homeDotFolder(env: NodeJS.ProcessEnv = process.env): string {
  return env.VAROVA_HOME || env.PLIMO_HOME || join(homedir(), '.varova')
}

/** Where a run without a desktop keeps its records: never in the user's own project. */
export function headlessUserData(env: NodeJS.ProcessEnv = process.env): string {
  return env.VAVEDI_TEST_USERDATA || homeDotFolder(env)
}
