import { rename } from 'node:fs/promises'
import { resolve } from 'node:path'
import { messageOf } from '../../../shared/base/messageOf.ts'
import type {
  CheckpointEntry,
  CheckpointManifest,
  CheckpointRestoreResult,
} from '../../../shared/workspace/git.ts'
import { isFolder } from '../files/isFolder.ts'
import { startPart } from '../files/part.ts'
import { logLine } from '../log/log.ts'
import { copyFiles, restoreFiles } from './fileSnapshot.ts'
import { restoreCommit, takeCommit } from './gitSnapshot.ts'
import { copiesIn, folderOf, readManifest, readSummaries, writeManifest } from './manifest.ts'
import { noteOffered, pruneOld } from './prune.ts'

const MAX_LABEL = 200
/** Enough to tell the user what is missing: a folder of data may hold any number. */
const MAX_UNCOVERED = 50

/**
 * Takes a snapshot of a workspace to come back to: a commit where git can make one, else copies of the files.
 * @param sessionId the conversation that the state of the files belongs to
 */
export async function create(folder: string, label: string, sessionId?: string): Promise<CheckpointManifest> {
  const workspace = await existingWorkspace(folder)
  const common = {
    id: Date.now().toString(36) + Math.random().toString(36).slice(2, 8),
    label: label.slice(0, MAX_LABEL) || 'checkpoint',
    at: Date.now(),
    root: workspace,
    ...(sessionId && { sessionId }),
  }
  const place = folderOf(common.id)
  const part = startPart(place)
  try {
    const { uncovered = [], ...rest } = await snapshot(common, part.path)
    const named = uncovered.slice(0, MAX_UNCOVERED)
    const manifest = { ...rest, ...(named.length > 0 && { uncovered: named }) }
    await writeManifest(part.path, manifest)
    await rename(part.path, place)
    // After a busy month this takes seconds, and a turn waits for its checkpoint.
    void pruneOld().catch((error) => logLine('warn', 'checkpoints', `old ones stay: ${messageOf(error)}`))
    return manifest
  } finally {
    part.clear()
  }
}

async function snapshot(
  common: Pick<CheckpointManifest, 'id' | 'label' | 'at' | 'root' | 'sessionId'>,
  folder: string,
): Promise<CheckpointManifest> {
  const commit = await takeCommit(common, folder)
  if (commit) return { ...common, ...commit, kind: 'shadow' }
  const { files, leftOut } = await copyFiles(common.root, copiesIn(folder))
  return { ...common, files, fileCount: files.length, kind: 'files', uncovered: leftOut }
}

/** The checkpoints of a workspace, newest first. */
export async function list(folder: string): Promise<CheckpointEntry[]> {
  const workspace = resolve(folder)
  const checkpoints = (await readSummaries()).filter(({ root }) => root === workspace)
  noteOffered(checkpoints.map(({ id }) => id))
  return checkpoints
    .sort((one, other) => other.at - one.at)
    .map(({ id, label, at, fileCount, kind }) => ({
      id,
      label: kind === 'shadow' ? `${label} · shadow-commit` : label,
      at,
      fileCount,
    }))
}

/** Puts the files of a workspace back as they were. Files that came later stay. */
export async function restore(folder: string, id: string): Promise<CheckpointRestoreResult> {
  const name = id.replace(/[^\w-]/g, '')
  if (!name) throw new Error('CHECKPOINT_NOT_FOUND')
  const workspace = await existingWorkspace(folder)
  const manifest = await readManifest(name)
  if (!manifest) throw new Error('CHECKPOINT_NOT_FOUND')
  if (manifest.root && resolve(manifest.root) !== workspace) throw new Error('CHECKPOINT_ROOT_MISMATCH')

  const { kind, commit, uncovered, sessionId } = manifest
  const common = { id: name, ...(uncovered && { uncovered }), ...(sessionId && { sessionId }) }
  const putBackCopies = () => restoreFiles(workspace, copiesIn(folderOf(name)), manifest.files)
  if (kind !== 'shadow') return { ...common, kind: 'files', ...(await putBackCopies()) }
  await restoreCommit(workspace, manifest)
  const { skipped } = await putBackCopies()
  return { ...common, kind, restored: -1, skipped, ...(commit && { commit }) }
}

async function existingWorkspace(folder: string): Promise<string> {
  if (!folder.trim()) throw new Error('WORKSPACE_REQUIRED')
  const workspace = resolve(folder.trim())
  if (!(await isFolder(workspace))) throw new Error('WORKSPACE_NOT_FOUND')
  return workspace
}
