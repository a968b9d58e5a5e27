import type { Stats } from 'node:fs'
import { chmod, lstat, mkdir, readdir, readFile, readlink, rename } from 'node:fs/promises'
import { join, relative } from 'node:path'
import { isMissing } from '../../../services/files/errorCode.ts'
import { realLocation } from '../../../services/files/realLocation.ts'
import { replaceWithFile } from '../../../services/files/replaceFile.ts'
import { isInside } from '../../../services/files/roots.ts'

/** Something that was unpacked, and where it is to stand. */
export interface Unpacked {
  made: string
  place: string
  kind: 'folder' | 'file' | 'link'
  /** A file that stands there already. */
  isTaken: boolean
}

/**
 * What lies in a folder, given by its real path, with its places below another folder. Folders stand before what they
 * hold. Throws when a link leads out of the folder, or when something in the places would send a file elsewhere.
 */
export async function lookThrough(folder: string, destination: string): Promise<Unpacked[]> {
  const found: Unpacked[] = []
  for (const entry of await readdir(folder, { recursive: true, withFileTypes: true })) {
    const made = join(entry.parentPath, entry.name)
    const place = join(destination, relative(folder, made))
    const kind = entry.isDirectory() ? 'folder' : entry.isSymbolicLink() ? 'link' : 'file'
    if (kind === 'link') await verifyContainment(made, folder)
    const there = await statOf(place)
    if (there && !(kind === 'folder' ? there.isDirectory() : there.isFile()))
      throw new Error(`${place} is there already, and no ${kind === 'folder' ? 'folder' : 'file'}`)
    found.push({ made, place, kind, isTaken: there !== null && kind !== 'folder' })
  }
  return found
}

/** A link may have no target yet: whoever writes to it later would make it. */
async function verifyContainment(link: string, root: string): Promise<void> {
  const target = (await realLocation(link))?.path
  if (target !== undefined && isInside(root, target)) return
  throw new Error(
    `ZIP_SLIP_DETECTED: symlink ${relative(root, link)} → ${await readlink(link)} escapes the extraction directory`,
  )
}

/** Moves it to its place; answers with what the file there held before, null when there was none. */
export async function putInPlace({ made, place, kind, isTaken }: Unpacked): Promise<Buffer | null> {
  if (kind === 'folder') {
    await mkdir(place, { recursive: true })
    // Nothing can be taken out of a folder that may not be written.
    await chmod(made, 0o755)
    return null
  }
  const old = isTaken ? await readFile(place) : null
  if (old && kind === 'file') await replaceWithFile(place, made)
  else await rename(made, place)
  return old
}

async function statOf(path: string): Promise<Stats | null> {
  try {
    return await lstat(path)
  } catch (error) {
    if (isMissing(error)) return null
    throw error
  }
}
