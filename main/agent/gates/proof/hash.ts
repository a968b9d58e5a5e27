import { createHash } from 'node:crypto'
import { readFileSync, statSync } from 'node:fs'
import { readFile } from 'node:fs/promises'

export const sha256 = (content: string | Uint8Array): string =>
  createHash('sha256').update(content).digest('hex')

/** Null when there is no file to read. A package from elsewhere may name a device, which never ends. */
export async function hashFile(path: string): Promise<{ sha: string; bytes: number } | null> {
  try {
    const file = statSync(path)
    if (!file.isFile()) return null
    // To hand a small file to another thread takes longer than to read it.
    const content = file.size < 1_000_000 ? readFileSync(path) : await readFile(path)
    return { sha: sha256(content), bytes: content.length }
  } catch {
    return null
  }
}
