import type { Stats } from 'node:fs'
import { access, constants, open, readFile, rename, stat } from 'node:fs/promises'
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
export function replaceFile(path: string, content: string | Uint8Array, mode = 0o666): Promise<void> {
  return replace(path, {
    put: (place, old) => putInPlace(place, content, old ? { mode: old.mode, old } : { mode }),
    read: async () => content,
  })
}

/** The same with a file that is there already, on the same drive. */
export function replaceWithFile(path: string, made: string): Promise<void> {
  return replace(path, {
    async put(place, old) {
      await settle(made, old)
      await rename(made, place)
    },
    read: () => readFile(made),
  })
}

interface NewFile {
  /** By renaming, so that others see the old file or the new one. */
  put(place: string, old?: Stats): Promise<void>
  read(): Promise<string | Uint8Array>
}

async function replace(path: string, file: NewFile): Promise<void> {
  const place = (await realLocation(path))?.path ?? path
  const old = await stat(place).catch((error: unknown) => {
    if (isMissing(error)) return null
    throw error
  })
  if (!old) return file.put(place)
  // Renaming would not ask whether the file may be written.
  await access(place, constants.W_OK)
  if (old.isFile() && old.nlink === 1) {
    try {
      return await file.put(place, old)
    } catch (error) {
      if (isDiskFull(error)) throw error
      // The folder may be closed to us, the owner somebody else, or the file mounted by itself.
    }
  }
  await overwrite(place, await file.read())
}

/** Gives a file the owner and the rights of the one that it replaces, and waits until all of it is on the disk. */
async function settle(path: string, old?: Stats): Promise<void> {
  const file = await open(path, 'r+')
  try {
    if (old) await file.chown(old.uid, old.gid)
    if (old) await file.chmod(old.mode)
    await file.sync()
  } finally {
    await file.close()
  }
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
