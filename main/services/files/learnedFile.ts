import { realpath } from 'node:fs/promises'
import { join } from 'node:path'
import { appendLines } from '../log/appendLines.ts'
import { writeAtomic } from './atomicWrite.ts'
import { readFolderFile } from './folderFile.ts'
import { readIfThere } from './readText.ts'
import { realLocation } from './realLocation.ts'
import { isInside } from './roots.ts'

/** Far more than most ever learn of a folder. */
const MAX_BYTES = 32 * 1024 * 1024

/**
 * What the program has found out about a folder, and keeps for itself in its `.varova`. Such a file stays out of the
 * commits, unlike the rules that people write there.
 */
export async function writeLearnedFile(folder: string, name: string, content: string): Promise<void> {
  const file = await placeOf(folder, name)
  const ignored = await placeOf(folder, '.gitignore')
  await writeAtomic(file, content)
  const lines = (await readIfThere(ignored))?.text.split(/\r?\n/) ?? []
  if (!lines.includes(`/${name}`)) appendLines(ignored, `/${name}\n`)
}

/** Empty when there is none that we could have written. */
export const readLearnedFile = (folder: string, name: string, maxBytes = MAX_BYTES): string =>
  readFolderFile(folder, join('.varova', name), maxBytes)?.bytes.toString('utf8') ?? ''

/** The folder may be somebody else's work, and a link in it lead anywhere. */
async function placeOf(folder: string, name: string): Promise<string> {
  const place = await realLocation(join(folder, '.varova', name))
  if (!place || !isInside(await realpath(folder), place.path))
    throw new Error(`.varova/${name} leads out of the workspace`)
  return place.path
}
