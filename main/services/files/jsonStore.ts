import { readFileSync, renameSync } from 'node:fs'
import { basename } from 'node:path'
import { logLine } from '../log/log.ts'
import { writeAtomicSync } from './atomicWrite.ts'
import { isMissing } from './errorCode.ts'

/** One record in one JSON file. Every change is a single step, so two changes never overwrite each other. */
export interface JsonStore<T> {
  /** The record as it is on disk, or an empty one. Never throws. */
  read(): T
  /** Writes what `step` makes of the record, and returns that. Throws when the file cannot be read or written. */
  change(step: (record: T) => T): T
}

/**
 * @param path asked for at each use, because the start-up may still move the user-data folder
 * @param parse the record in what the file holds, or null when that is none; the damaged file is then set aside
 * under a name ending in ".bad"
 */
export function jsonStore<T>(
  path: () => string,
  parse: (raw: unknown) => T | null,
  empty: () => T,
): JsonStore<T> {
  function load(file: string): T {
    const text = textOf(file)
    if (text === null) return empty()
    const raw = parsed(text)
    const record = raw === undefined ? null : parse(raw)
    if (record !== null) return record
    setAside(file)
    return empty()
  }
  return {
    read() {
      const file = path()
      try {
        return load(file)
      } catch (error) {
        logLine('warn', 'store', `${basename(file)} could not be read: ${error}`)
        return empty()
      }
    },
    change(step) {
      const file = path()
      const record = step(load(file))
      writeAtomicSync(file, jsonText(record))
      return record
    },
  }
}

/** As our files hold it, for people to read. */
export const jsonText = (value: unknown): string => JSON.stringify(value, null, 2)

/** Keeps a file that nobody can read any more, so that the next write does not destroy it. */
export function setAside(file: string): void {
  renameSync(file, `${file}.bad`)
  logLine('warn', 'store', `${basename(file)} was damaged; it is kept as ${basename(file)}.bad`)
}

function textOf(file: string): string | null {
  try {
    return readFileSync(file, 'utf8')
  } catch (error) {
    if (isMissing(error)) return null
    throw error
  }
}

function parsed(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch {
    return undefined
  }
}
