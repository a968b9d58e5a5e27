import { isUtf8 } from 'node:buffer'
import { createReadStream } from 'node:fs'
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

/** Reading more would hold up the whole program. */
const MAX_BYTES = 32 * 1024 * 1024

/** A whole file as text. Fails like the file system, with "EFBIG" where it is too large for that. */
export async function readText(path: string): Promise<FileText> {
  const found = await stat(path)
  // A pipe would keep its reader waiting, and a device may never end. A folder has an error of its own.
  if (!found.isFile() && !found.isDirectory()) throw new Error('not a regular file')
  if (found.size > MAX_BYTES) throw tooLarge(path)
  // Some files of the system say that they are empty, and never end.
  const bytes = found.size > 0 ? await readFile(path) : await readToEnd(path)
  const isBinary = bytes.includes(0)
  return { bytes, text: bytes.toString('utf8'), isBinary, isEditable: isUtf8(bytes) && !isBinary }
}

async function readToEnd(path: string): Promise<Buffer> {
  const chunks: Buffer[] = []
  let length = 0
  for await (const chunk of createReadStream(path) as AsyncIterable<Buffer>) {
    length += chunk.length
    if (length > MAX_BYTES) throw tooLarge(path)
    chunks.push(chunk)
  }
  return Buffer.concat(chunks)
}

const tooLarge = (path: string): Error =>
  Object.assign(new Error(`EFBIG: larger than ${MAX_BYTES} bytes, read '${path}'`), { code: 'EFBIG' })

/** The same, but null when there is no file. */
export async function readIfThere(path: string): Promise<FileText | null> {
  try {
    return await readText(path)
  } catch (error) {
    if (isMissing(error)) return null
    throw error
  }
}
