import { closeSync, constants, fstatSync, openSync, readSync, realpathSync } from 'node:fs'
import { resolve } from 'node:path'
import { isInside } from './roots.ts'

const MAX_BYTES = 256 * 1024
/** A pipe would keep its reader waiting. Windows has no such flag, and no such files. */
const OPEN = constants.O_RDONLY | (constants.O_NONBLOCK ?? 0)

export interface FolderFile {
  /** Where it really lies. */
  path: string
  /** Of the whole file. */
  size: number
  /** All of it, up to the limit. */
  bytes: Buffer
}

/**
 * Reads a file that a folder brings along for us, such as its rules: somebody else may have made it. Null unless it is
 * a regular file that really lies in the folder, wherever links lead.
 */
export function readFolderFile(folder: string, name: string, maxBytes = MAX_BYTES): FolderFile | null {
  let file: number | undefined
  try {
    const path = realpathSync(resolve(folder, name))
    if (!isInside(realpathSync(folder), path)) return null
    file = openSync(path, OPEN)
    const found = fstatSync(file)
    if (!found.isFile()) return null
    const bytes = Buffer.alloc(Math.min(found.size, maxBytes))
    return { path, size: found.size, bytes: bytes.subarray(0, readSync(file, bytes)) }
  } catch {
    return null
  } finally {
    if (file !== undefined) closeSync(file)
  }
}

/** The same as text, without the blanks around it; empty when there is none to read. */
export const folderText = (folder: string, name: string): string =>
  readFolderFile(folder, name)?.bytes.toString('utf8').trim() ?? ''
