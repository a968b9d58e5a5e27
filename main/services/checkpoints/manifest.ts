import { readdir, readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { mapLimited } from '../../../shared/base/async.ts'
import { parseRecord } from '../../../shared/base/parseRecord.ts'
import type { CheckpointManifest } from '../../../shared/workspace/git.ts'
import { platform } from '../../platform/index.ts'
import { writeAtomic } from '../files/atomicWrite.ts'
import { jsonText } from '../files/jsonStore.ts'

/** Manifests read at the same time. */
const READS = 16

export const checkpointsFolder = (): string => join(platform().paths.userData(), 'checkpoints')
export const folderOf = (id: string): string => join(checkpointsFolder(), id)

// In the folder of a checkpoint, which has another name while it is being made.
export const copiesIn = (folder: string): string => join(folder, 'files')
const manifestIn = (folder: string) => join(folder, 'manifest.json')

export const writeManifest = (folder: string, manifest: CheckpointManifest): Promise<void> =>
  writeAtomic(manifestIn(folder), jsonText(manifest))

/** Null when the checkpoint has none that can be read, or only that of another one. */
export async function readManifest(id: string): Promise<CheckpointManifest | null> {
  try {
    const raw = parseRecord(await readFile(manifestIn(folderOf(id)), 'utf8'))
    return raw?.id === id ? (raw as unknown as CheckpointManifest) : null
  } catch {
    return null
  }
}

/** What is told of a checkpoint before anybody goes back to it. The lists of files stay on disk. */
export type CheckpointSummary = Omit<CheckpointManifest, 'files' | 'uncovered'>

/** A manifest never changes once it has its place, and reading those of a busy month takes seconds. */
let known = new Map<string, CheckpointSummary>()

/** Those of every workspace. */
export async function readSummaries(): Promise<CheckpointSummary[]> {
  const ids = await readdir(checkpointsFolder()).catch(() => [])
  const found = await mapLimited(ids, READS, async (id) => known.get(id) ?? summaryOf(await readManifest(id)))
  const summaries = found.filter((summary) => summary !== null)
  known = new Map(summaries.map((summary) => [summary.id, summary]))
  return summaries
}

function summaryOf(manifest: CheckpointManifest | null): CheckpointSummary | null {
  if (!manifest) return null
  const { files, uncovered, ...summary } = manifest
  return summary
}
