import { existsSync, readFileSync, renameSync } from 'node:fs'
import { basename } from 'node:path'
import { logLine } from '../log/log.ts'
import { writeAtomicSync } from './atomicWrite.ts'
import { isMissing } from './errorCode.ts'

/** One record in one JSON file. Every change is a single step, so two changes never overwrite each other. */
export interface JsonStore<T> {
  /** The record as it is on disk, or an empty one. Never throws. */
  read(): T
  /**
   * Writes what `step` makes of the record, and returns that. Throws when the file cannot be read or written, and as
   * long as the last `read` had to hand out an empty record in place of a file that is there: it would replace it.
   */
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
  /** The file for which `read` had nothing to hand out. */
  let unread = ''
  function load(file: string): T {
    const stored = readJson(file)
    if (!stored) return empty()
    const record = stored.value === undefined ? null : parse(stored.value)
    if (record !== null) return record
    setAside(file)
    return empty()
  }
  return {
    read() {
      const file = path()
      try {
        const record = load(file)
        unread = ''
        return record
      } catch (error) {
        unread = file
        logLine('warn', 'store', `${basename(file)} could not be read: ${error}`)
        return empty()
      }
    },
    change(step) {
      const file = path()
      const stored = load(file)
      if (unread === file) throw new Error(`${basename(file)} could not be read before, so it stays as it is`)
      const record = step(stored)
      writeAtomicSync(file, jsonText(record))
      return record
    },
  }
}

/** As our files hold it, for people to read. */
export const jsonText = (value: unknown): string => JSON.stringify(value, null, 2)

/**
 * Keeps a damaged file, so that the next write does not destroy it, and those that were set aside before. Not for a
 * file that could only not be read: it may be whole.
 */
export function setAside(file: string): void {
  let kept = `${file}.bad`
  for (let count = 2; existsSync(kept); count++) kept = `${file}.${count}.bad`
  renameSync(file, kept)
  logLine('warn', 'store', `${basename(file)} was damaged; it is kept as ${basename(kept)}`)
}

/**
 * What a file holds, undefined when it is damaged. Null when there is no file. Throws when it cannot be read: then
 * nobody knows what it holds.
 */
export function readJson(file: string): { value: unknown; fault?: unknown } | null {
  const text = textOf(file)
  if (text === null) return null
  try {
    // Some editors put a mark before the first character.
    return { value: JSON.parse(text.replace(/^\uFEFF/, '')) }
  } catch (fault) {
    return { value: undefined, fault }
  }
}

function textOf(file: string): string | null {
  try {
    return readFileSync(file, 'utf8')
  } catch (error) {
    if (isMissing(error)) return null
    throw error
  }
}
