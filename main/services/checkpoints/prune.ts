import { rm } from 'node:fs/promises'
import { dropCommit } from './gitSnapshot.ts'
import { folderOf, readManifests } from './manifest.ts'

const MAX_AGE_MS = 30 * 24 * 60 * 60 * 1000

/** Deletes the old checkpoints of all workspaces. */
export async function pruneOld(): Promise<void> {
  const manifests = await readManifests()
  for (const manifest of manifests.filter(({ at }) => at < Date.now() - MAX_AGE_MS)) {
    if (manifest.kind === 'shadow') await dropCommit(manifest)
    // Another run of the program may be at it too.
    await rm(folderOf(manifest.id), { recursive: true, force: true }).catch(() => {})
  }
}
