import { mkdirSync } from 'node:fs'
import { mkdir } from 'node:fs/promises'
import { dirname } from 'node:path'
import writeFileAtomic from 'write-file-atomic'

const OWNER_ONLY = { mode: 0o600 }

/**
 * Replaces a file of the program's own, whole or not at all, readable by its owner only. The folder is made when
 * it is missing.
 */
export async function writeAtomic(path: string, content: string | Buffer): Promise<void> {
  await mkdir(dirname(path), { recursive: true })
  await writeFileAtomic(path, content, OWNER_ONLY)
}

export function writeAtomicSync(path: string, content: string | Buffer): void {
  mkdirSync(dirname(path), { recursive: true })
  writeFileAtomic.sync(path, content, OWNER_ONLY)
}
