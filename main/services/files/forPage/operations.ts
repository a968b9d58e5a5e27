import {
  lstat,
  mkdir,
  readFile as readBytes,
  realpath,
  rename,
  rm,
  stat,
  writeFile as writeText,
} from 'node:fs/promises'
import { dirname, parse, resolve } from 'node:path'
import { messageOf } from '../../../../shared/base/messageOf.ts'
import { isDiskFull } from '../errorCode.ts'
import { assertAbs, assertSafePath, assertSafeWritePath, guardWriteOp } from '../guards.ts'
import { replaceFile } from '../replaceFile.ts'
import { confineActive, isInsideAnyRoot } from '../roots.ts'
import { isBinary } from './binary.ts'

/** The largest file that is read: 2 MiB. */
export const MAX_FILE_BYTES = 2 * 1024 * 1024

// What the page asks for. Its path is checked here; failures are codes, or the system's message behind a prefix.

export function readFile(path: string): Promise<string> {
  return shaped('READ', async () => {
    const file = assertSafePath(path)
    if (confineActive()) {
      const real = await realpath(file).catch(() => null)
      if (real !== null && !isInsideAnyRoot(real)) throw new Error('READ_OUTSIDE_WORKSPACE')
    }
    const found = await stat(file)
    if (found.isDirectory()) throw new Error('IS_A_DIRECTORY')
    // A pipe would keep its reader waiting, and a device may never end.
    if (!found.isFile()) throw new Error(`not a regular file, open '${file}'`)
    if (found.size > MAX_FILE_BYTES) throw new Error('FILE_TOO_LARGE')
    const bytes = await readBytes(file)
    if (isBinary(bytes)) throw new Error('BINARY_FILE')
    return bytes.toString('utf8')
  })
}

export function writeFile(path: string, content: string): Promise<true> {
  return shaped('WRITE', () =>
    guardWriteOp('write', path, async () => {
      await replaceFile(await writablePlace(path), content)
      return true as const
    }),
  )
}

/** Fails when there is already something of that name. */
export function createFile(path: string, content: string): Promise<true> {
  return shaped('CREATE', () =>
    guardWriteOp('createFile', path, async () => {
      const file = await writablePlace(path)
      try {
        await writeText(file, content, { flag: 'wx' })
      } catch (error) {
        if (isDiskFull(error)) await rm(file, { force: true })
        throw error
      }
      return true as const
    }),
  )
}

export function createDir(path: string): Promise<true> {
  return shaped('MKDIR', () =>
    guardWriteOp('mkdir', path, async () => {
      await mkdir(await assertSafeWritePath(path), { recursive: true })
      return true as const
    }),
  )
}

/** For good, with everything in it; of a link only the link itself. */
export function deletePath(path: string): Promise<true> {
  return shaped('DELETE', () =>
    guardWriteOp('delete', path, async () => {
      const entry = resolve(assertAbs(path, 'path'))
      if (entry === parse(entry).root) throw new Error('REFUSING_TO_DELETE_ROOT')
      await assertSafeWritePath(path, 'path', { checkTarget: false })
      await rm(entry, { recursive: true, force: true })
      return true as const
    }),
  )
}

export function renamePath(oldPath: string, newPath: string): Promise<true> {
  return shaped('RENAME', () =>
    guardWriteOp('rename', newPath, async () => {
      // Resolved, because a separator at the end would turn a link into the folder behind it.
      const from = resolve(await assertSafeWritePath(oldPath, 'oldPath', { checkTarget: false }))
      const to = resolve(await assertSafeWritePath(newPath, 'newPath'))
      if (from === to) throw new Error('RENAME_SAME_PATH')
      if (await isTaken(to, from)) throw new Error(`EEXIST: file already exists, rename '${from}' -> '${to}'`)
      await mkdir(dirname(to), { recursive: true })
      await rename(from, to)
      return true as const
    }),
  )
}

/** The path of a file that may be written, in a folder that is there. */
async function writablePlace(path: string): Promise<string> {
  const file = await assertSafeWritePath(path)
  await mkdir(dirname(file), { recursive: true })
  return file
}

/** Whether another entry has the name. Where letter case does not count, an entry may change its own. */
async function isTaken(path: string, source: string): Promise<boolean> {
  const [there, own] = await Promise.all([path, source].map((name) => lstat(name).catch(() => null)))
  if (!there) return false
  const sameEntry = own?.dev === there.dev && own.ino === there.ino
  return !(sameEntry && path.toLowerCase() === source.toLowerCase())
}

async function shaped<T>(prefix: string, action: () => Promise<T>): Promise<T> {
  try {
    return await action()
  } catch (failure) {
    const text = messageOf(failure)
    if (/^[A-Z][A-Z0-9_]*$/.test(text)) throw failure
    throw new Error(`${prefix}_FAILED: ${text}`)
  }
}
