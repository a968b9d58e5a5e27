import { mkdirSync, realpathSync, renameSync, type Stats, writeFileSync } from 'node:fs'
import { mkdir, open, realpath, rename } from 'node:fs/promises'
import { dirname } from 'node:path'
import { startPart } from './part.ts'

const OWNER_ONLY = 0o600

/**
 * Replaces a file of the program's own, whole or not at all, readable by its owner only. The folder is made when
 * it is missing. Of several writes at once the last one holds.
 */
export async function writeAtomic(path: string, content: string | Uint8Array): Promise<void> {
  await inTurn(path, async () => {
    await mkdir(dirname(path), { recursive: true })
    // A link stays one: people keep their settings elsewhere.
    await putInPlace(await realpath(path).catch(() => path), content, { mode: OWNER_ONLY })
  })
}

export function writeAtomicSync(path: string, content: string | Uint8Array): void {
  mkdirSync(dirname(path), { recursive: true })
  const place = realPlace(path)
  const part = startPart(place)
  try {
    writeFileSync(part.path, content, { mode: OWNER_ONLY, flush: true })
    renameSync(part.path, place)
  } finally {
    part.clear()
  }
}

/** Writes a file beside its place, and renames it when all of it is on the disk. Like `old`, it has its owner too. */
export async function putInPlace(
  place: string,
  content: string | Uint8Array,
  { mode, old }: { mode: number; old?: Stats },
): Promise<void> {
  const part = startPart(place)
  try {
    const file = await open(part.path, 'wx', mode)
    try {
      if (old) await file.chown(old.uid, old.gid)
      if (old) await file.chmod(old.mode)
      await file.writeFile(content)
      await file.sync()
    } finally {
      await file.close()
    }
    await rename(part.path, place)
  } finally {
    part.clear()
  }
}

const turns = new Map<string, Promise<unknown>>()

/** Does the work when everything that was begun before on the same file is over. */
export async function inTurn<T>(path: string, work: () => Promise<T>): Promise<T> {
  const before = turns.get(path)
  const turn = (before ?? Promise.resolve()).catch(() => {}).then(work)
  turns.set(path, turn)
  try {
    return await turn
  } finally {
    if (turns.get(path) === turn) turns.delete(path)
  }
}

function realPlace(path: string): string {
  try {
    return realpathSync(path)
  } catch {
    return path
  }
}
