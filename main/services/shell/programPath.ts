import { lstatSync } from 'node:fs'
import { delimiter, extname, isAbsolute, join } from 'node:path'

/**
 * What to start for a program's bare name. Windows looks into the folder that a program is started in before it looks
 * at the PATH, and would run what somebody has put there under that name.
 */
export function programPath(name: string): string {
  if (process.platform !== 'win32' || /[\\/]/.test(name)) return name
  const { PATH = '', PATHEXT = '.COM;.EXE;.BAT;.CMD' } = process.env
  const found = findOnPath(name, PATH, PATHEXT.split(';'))
  if (found === null) throw new Error(`spawn ${name} ENOENT`)
  return found
}

export function findOnPath(name: string, path: string, endings: readonly string[]): string | null {
  const names = extname(name) ? [name] : endings.map((ending) => name + ending)
  const places = path.split(delimiter).filter(isAbsolute)
  return places.flatMap((folder) => names.map((file) => join(folder, file))).find(isThere) ?? null
}

/** Not followed: programs from the store are links of a kind that only the system can follow. */
const isThere = (path: string): boolean => {
  try {
    return !lstatSync(path).isDirectory()
  } catch {
    return false
  }
}
