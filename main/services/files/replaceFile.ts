import { access, constants, open, stat } from 'node:fs/promises'
import { messageOf } from '../../../shared/base/messageOf.ts'
import { putInPlace } from './atomicWrite.ts'
import { isDiskFull, isMissing } from './errorCode.ts'
import { readText } from './readText.ts'
import { realLocation } from './realLocation.ts'

/**
 * Writes a file of the user's, whole or not at all: when this fails, the file is as it was, or its message says what
 * has become of it. Links to it, its rights and its owner stay.
 * @param mode the rights of a file that is new
 */
export async function replaceFile(path: string, content: string | Uint8Array, mode = 0o666): Promise<void> {
  const place = (await realLocation(path))?.path ?? path
  const old = await stat(place).catch((error: unknown) => {
    if (isMissing(error)) return null
    throw error
  })
  if (!old) return putInPlace(place, content, { mode })
  // Renaming would not ask whether the file may be written.
  await access(place, constants.W_OK)
  if (old.isFile() && old.nlink === 1) {
    try {
      return await putInPlace(place, content, { mode: old.mode, old })
    } catch (error) {
      if (isDiskFull(error)) throw error
      // The folder may be closed to us, the owner somebody else, or the file mounted by itself.
    }
  }
  await overwrite(place, content)
}

/** Where it stands, so that its other names show the new text too. */
async function overwrite(path: string, content: string | Uint8Array): Promise<void> {
  const { bytes: old } = await readText(path)
  try {
    await writeOver(path, Buffer.from(content))
  } catch (error) {
    await writeOver(path, old).catch((second: unknown) => {
      throw new Error(
        `${path} is damaged: it holds a part of the new text, and the old one could not be put back (${messageOf(second)})`,
      )
    })
    throw error
  }
}

async function writeOver(path: string, bytes: Uint8Array): Promise<void> {
  const file = await open(path, 'r+')
  try {
    // Not emptied first: what the old bytes take up on a full disk is still theirs when they have to come back.
    await file.writeFile(bytes)
    await file.truncate(bytes.length)
    await file.sync()
  } finally {
    await file.close()
  }
}
