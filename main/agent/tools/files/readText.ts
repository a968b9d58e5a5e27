import { isUtf8 } from 'node:buffer'
import { readFile, stat } from 'node:fs/promises'

export interface FileText {
  text: string
  /** False when the text written back would not be the same file: it is binary, or of another encoding. */
  editable: boolean
}

/** A whole file as text. Fails like the file system. */
export async function readText(path: string): Promise<FileText> {
  const found = await stat(path)
  // A pipe would keep its reader waiting, and a device may never end. A folder has an error of its own.
  if (!found.isFile() && !found.isDirectory()) throw new Error('not a regular file')
  const bytes = await readFile(path)
  const text = bytes.toString('utf8')
  return { text, editable: isUtf8(bytes) && !isBinary(text) }
}

export const isBinary = (text: string): boolean => text.includes('\0')
