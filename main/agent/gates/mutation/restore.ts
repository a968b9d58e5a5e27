import { createHash, randomUUID } from 'node:crypto'
import {
  closeSync,
  fsyncSync,
  ftruncateSync,
  openSync,
  readdirSync,
  readFileSync,
  rmSync,
  utimesSync,
  writeFileSync,
} from 'node:fs'
import { uptime } from 'node:os'
import { join } from 'node:path'
import { parseRecord } from '../../../../shared/base/parseRecord.ts'
import { platform } from '../../../platform/index.ts'
import { writeAtomicSync } from '../../../services/files/atomicWrite.ts'
import { isMissing } from '../../../services/files/errorCode.ts'
import { isGone } from '../../../services/files/part.ts'
import { logLine } from '../../../services/log/log.ts'
import { sha256 } from '../proof/hash.ts'

/*
 * While a mutant is tried, a file of the user's holds a fault that we have put there. Whatever happens to the run or to
 * the program, the file must get its own bytes back, and nobody else's work may be overwritten with them. So a note in
 * the user-data folder tells the next start what to put back, and everything here is done in one step: the process may
 * be gone a moment later.
 */

export interface Planted {
  /** False when the mutant could not be written. */
  stands: boolean
  /**
   * Puts the file's own bytes back. Once is enough; more do no harm. False when somebody else has saved the file
   * meanwhile: it is left alone then. Throws when it can't be written, and the note stays.
   */
  takeBack(): boolean
}

/** Puts a mutant in the place of a file. Null when the file no longer is the one that was read. */
export function plantMutant(path: string, original: Buffer, mutant: Buffer): Planted | null {
  if (!readIfThere(path)?.equals(original)) return null
  const hash = sha256(mutant)
  const note = join(notesFolder(), `${randomUUID()}.json`)
  const record = {
    path,
    original: original.toString('base64'),
    mutant: hash,
    pid: process.pid,
    at: Date.now(),
  }
  writeAtomicSync(note, JSON.stringify(record satisfies Note))

  const stands = wasPlanted(path, mutant)
  let isBack: boolean | null = null
  return {
    stands,
    takeBack() {
      // Of a mutant that could not be written, a part may stand there.
      isBack ??= putBack(path, original, (found) => !stands || sha256(found) === hash)
      rmSync(note, { force: true })
      return isBack
    },
  }
}

function wasPlanted(path: string, mutant: Buffer): boolean {
  try {
    overwrite(path, mutant)
    stampMutant(path, mutant)
    return true
  } catch {
    return false
  }
}

/** Restores what programs that are gone have left in the user's files. To be called when the program starts. */
export function restoreMutants(): void {
  for (const name of notes()) {
    const place = join(notesFolder(), name)
    try {
      const note = parseRecord(readFileSync(place, 'utf8'))
      if (isNote(note)) {
        if (!isAbandoned(note)) continue
        const original = Buffer.from(note.original, 'base64')
        const isBack = putBack(note.path, original, (found) => sha256(found) === note.mutant)
        const end = isBack ? 'has its own text again' : 'was saved by somebody else, and is left alone'
        logLine('warn', 'agent', `a test of the tests was broken off: ${note.path} ${end}`)
      }
      rmSync(place)
    } catch (error) {
      logLine('error', 'agent', `a mutated file could not be restored: ${error}`)
    }
  }
}

interface Note {
  path: string
  original: string
  /** The hash of what the file holds as long as nobody else has written it. */
  mutant: string
  pid: number
  at: number
}

const isNote = (note: Partial<Record<keyof Note, unknown>> | null): note is Note =>
  [note?.path, note?.original, note?.mutant].every((text) => typeof text === 'string') &&
  [note?.pid, note?.at].every((number) => typeof number === 'number')

const notesFolder = (): string => join(platform().paths.userData(), 'mutants')

function notes(): string[] {
  try {
    return readdirSync(notesFolder()).filter((name) => name.endsWith('.json'))
  } catch {
    return []
  }
}

/** After a restart of the machine, another program may have the number. */
const isAbandoned = ({ pid, at }: Note): boolean =>
  pid === process.pid || at < Date.now() - uptime() * 1000 || isGone(pid)

function putBack(path: string, original: Buffer, isOurs: (found: Buffer) => boolean): boolean {
  const found = readIfThere(path)
  if (found?.equals(original)) return true
  if (!found || !isOurs(found)) return false
  try {
    overwrite(path, original)
  } catch {
    overwrite(path, original)
  }
  return true
}

function readIfThere(path: string): Buffer | null {
  try {
    return readFileSync(path)
  } catch (error) {
    if (isMissing(error)) return null
    throw error
  }
}

/**
 * Where the file stands, so that its rights and its other names stay. It is not emptied first: on a full disk, what it
 * takes up must still be there for the old bytes.
 */
function overwrite(path: string, bytes: Buffer): void {
  const file = openSync(path, 'r+')
  try {
    writeFileSync(file, bytes)
    ftruncateSync(file, bytes.length)
    fsyncSync(file)
  } finally {
    closeSync(file)
  }
}

/**
 * Python runs what it has compiled before when the file has the same size and the same second. A mutant gets a time that
 * no real file has.
 */
function stampMutant(path: string, mutant: Buffer): void {
  if (!path.toLowerCase().endsWith('.py')) return
  const seconds = createHash('sha256').update(mutant).digest().readUInt32BE() >>> 3
  utimesSync(path, seconds, seconds)
}
