import { isUtf8 } from 'node:buffer'
import { readFile, stat } from 'node:fs/promises'
import { isMissing } from './errorCode.ts'

export interface FileText {
  bytes: Buffer
  text: string
  /** No text holds a zero character. */
  isBinary: boolean
  /** False when the text written back would not be the same file: it is binary, or of another encoding. */
  isEditable: boolean
}

/** A whole file as text. Fails like the file system. */
export async function readText(path: string): Promise<FileText> {
  const found = await stat(path)
  // A pipe would keep its reader waiting, and a device may never end. A folder has an error of its own.
  if (!found.isFile() && !found.isDirectory()) throw new Error('not a regular file')
  const bytes = await readFile(path)
  const isBinary = bytes.includes(0)
  return { bytes, text: bytes.toString('utf8'), isBinary, isEditable: isUtf8(bytes) && !isBinary }
}

/** The same, but null when there is no file. */
export async function readIfThere(path: string): Promise<FileText | null> {
  try {
    return await readText(path)
  } catch (error) {
    if (isMissing(error)) return null
    throw error
  }
}
