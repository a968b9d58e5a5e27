import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { writeAtomic } from './atomicWrite.ts'
import { readFolderFile } from './folderFile.ts'
import { keepOutOfCommits } from './keepOutOfCommits.ts'
import { placeInside } from './placeInside.ts'

/** Far more than most ever learn of a folder. */
const MAX_BYTES = 32 * 1024 * 1024

/**
 * What the program has found out about a folder, and keeps for itself in its `.varova`. Such a file stays out of the
 * commits, unlike the rules that people write there.
 */
export async function writeLearnedFile(folder: string, name: string, content: string): Promise<void> {
  const file = await placeInside(folder, join('.varova', name))
  // Whoever wants to share it takes its line out, and it stays out.
  if (!existsSync(file)) keepOutOfCommits(folder, [`/${name}`])
  await writeAtomic(file, content)
}

/** Empty when there is none that we could have written. */
export const readLearnedFile = (folder: string, name: string, maxBytes = MAX_BYTES): string =>
  readFolderFile(folder, join('.varova', name), maxBytes)?.bytes.toString('utf8') ?? ''
