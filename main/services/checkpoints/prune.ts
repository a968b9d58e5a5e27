import { rm } from 'node:fs/promises'
import { dropCommit } from './gitSnapshot.ts'
import { folderOf, readSummaries } from './manifest.ts'

const DAY_MS = 24 * 60 * 60 * 1000
const MAX_AGE_DAYS = 30
/** A clock that has jumped ahead makes everything old at once. It doesn't go on like that for days. */
const DAYS_SEEN = 3

/** Shown to the user since the program began, who may go back to one at any moment: they stay until the next start. */
const offered = new Set<string>()

export function noteOffered(ids: Iterable<string>): void {
  for (const id of ids) offered.add(id)
}

/** Deletes the old checkpoints of all workspaces. */
export async function pruneOld(): Promise<void> {
  const checkpoints = await readSummaries()
  const now = Date.now()
  const days = new Set(checkpoints.filter(({ at }) => at <= now).map(({ at }) => Math.floor(at / DAY_MS)))
  const isOld = ({ id, at }: { id: string; at: number }) =>
    !offered.has(id) &&
    at < now - MAX_AGE_DAYS * DAY_MS &&
    [...days].filter((day) => day > at / DAY_MS).length >= DAYS_SEEN
  for (const checkpoint of checkpoints.filter(isOld)) {
    if (checkpoint.kind === 'shadow') await dropCommit(checkpoint)
    // Another run of the program may be at it too.
    await rm(folderOf(checkpoint.id), { recursive: true, force: true }).catch(() => {})
  }
}
