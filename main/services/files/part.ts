import { randomUUID } from 'node:crypto'
import { mkdirSync, rmSync, writeFileSync } from 'node:fs'
import { readdir, readFile, rm } from 'node:fs/promises'
import { join } from 'node:path'
import { platform } from '../../platform/index.ts'
import { logLine } from '../log/log.ts'
import { errorCode } from './errorCode.ts'

/* Whatever must stand whole or not at all is made beside its place, as a part, and then renamed. */

const ENDING = '.part'

export interface Part {
  path: string
  /** To be called at the end, whether it was put in place or not: nothing is left of it. */
  clear(): void
}

/** The notes that this process has not taken away yet. */
const open = new Set<string>()

/** Names a part for a file or folder, and notes it in the user-data folder: a kill leaves it behind. */
export function startPart(place: string): Part {
  const id = randomUUID()
  const path = `${place}.${id.slice(0, 8)}${ENDING}`
  const name = `${process.pid}-${id}`
  const note = join(notesFolder(), name)
  open.add(name)
  try {
    mkdirSync(notesFolder(), { recursive: true })
    writeFileSync(note, path, { mode: 0o600 })
  } catch {
    // Made all the same. Should the program be killed now, nobody will find it.
  }
  return {
    path,
    clear() {
      for (const leftover of [path, note]) removeQuietly(leftover)
      open.delete(name)
    },
  }
}

/** Removes the parts of processes that are gone. To be called when the program starts. */
export async function clearOldParts(): Promise<void> {
  const names = await readdir(notesFolder()).catch(() => [])
  for (const name of names.filter(isAbandoned)) {
    const note = join(notesFolder(), name)
    try {
      const path = await readFile(note, 'utf8')
      // A note that was torn itself may name anything.
      if (path.endsWith(ENDING)) await rm(path, { recursive: true, force: true })
      await rm(note)
    } catch (error) {
      logLine('warn', 'store', `an unfinished file could not be removed: ${error}`)
    }
  }
}

const notesFolder = (): string => join(platform().paths.userData(), 'unfinished')

function isAbandoned(name: string): boolean {
  const pid = Number.parseInt(name, 10)
  // After a restart, a process may well have the number of the one that was killed.
  return pid === process.pid ? !open.has(name) : isGone(pid)
}

/** Whether no process has this number any more. */
export function isGone(pid: number): boolean {
  try {
    process.kill(pid, 0)
    return false
  } catch (error) {
    return errorCode(error) === 'ESRCH'
  }
}

function removeQuietly(path: string): void {
  try {
    rmSync(path, { recursive: true, force: true })
  } catch {
    // The next start tries again, if the note is still there.
  }
}
