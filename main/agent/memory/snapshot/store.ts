import { logLine } from '../../../services/log/log.ts'
import { mayNoteBeUsed } from '../consent.ts'
import { folderStore, readNote, workspaceOf } from '../folderStore.ts'
import { changeHistory, keepRevision } from '../history.ts'
import { tell } from '../told.ts'
import { emptySnapshot, MEMORY_FACT_KEYS, type MemorySnapshot, snapshotIn } from './record.ts'

const SNAPSHOT_FILE = 'memory-snapshot.json'
const HISTORY_FILE = 'memory-history.json'

const storeOf = (folder: string) =>
  folderStore(
    folder,
    SNAPSHOT_FILE,
    (raw) => snapshotIn(raw, folder),
    () => emptySnapshot(folder),
  )

/** The folder whose snapshot may be shown and written; empty when there is none. */
export async function snapshotFolder(workspace: unknown): Promise<string> {
  const folder = workspaceOf(workspace)
  return folder && (await mayNoteBeUsed(folder, SNAPSHOT_FILE)) ? folder : ''
}

/** Without a folder, or before the user trusts it, the snapshot is empty. */
export async function readMemorySnapshot(workspace: string): Promise<MemorySnapshot> {
  const folder = await snapshotFolder(workspace)
  return folder ? storeOf(folder).read() : emptySnapshot(workspaceOf(workspace))
}

/** One step, from reading to writing. What it makes comes back even when it can't be written. */
export function changeSnapshot(
  folder: string,
  reason: string,
  step: (before: MemorySnapshot) => MemorySnapshot,
): MemorySnapshot {
  let snapshot: MemorySnapshot | undefined
  try {
    const { version, updatedAt: ts } = storeOf(folder).change((before) => {
      snapshot = step(before)
      return snapshot
    })
    void keepRevision(folder, HISTORY_FILE, { version, ts, reason, snapshot })
  } catch (error) {
    logLine('warn', 'memory', `The snapshot of ${folder} could not be written: ${error}`)
  }
  return snapshot ?? step(emptySnapshot(folder))
}

/** Whether a text is to go; `source` is where it came from. */
type Forgotten = (text: string, source?: string) => boolean

/**
 * Takes texts out of the snapshot and of its earlier states, and tells how many of the present ones those were. What
 * the journals have told until now brings nothing back. Fails when a file can't be changed.
 */
export async function forgetInSnapshot(workspace: string, isForgotten: Forgotten): Promise<number> {
  const folder = await snapshotFolder(workspace)
  if (!folder) return 0
  let removed = 0
  storeOf(folder).change((before) => {
    const left = without(before, isForgotten)
    removed = sizeOf(before) - sizeOf(left)
    return { ...left, version: before.version + 1, updatedAt: Date.now() }
  })
  await changeHistory(folder, HISTORY_FILE, (revisions) =>
    revisions.map((revision) => ({
      ...revision,
      snapshot: without(snapshotIn(revision.snapshot, folder) ?? emptySnapshot(folder), isForgotten),
    })),
  )
  return removed
}

function without(snapshot: MemorySnapshot, isForgotten: Forgotten): MemorySnapshot {
  const left = { ...snapshot, recentTasks: snapshot.recentTasks.filter((task) => !isForgotten(task)) }
  for (const key of MEMORY_FACT_KEYS) {
    left[key] = snapshot[key].filter(({ text, source }) => !isForgotten(text, source))
  }
  return isForgotten(left.originalTask) ? { ...left, originalTask: '' } : left
}

const sizeOf = (snapshot: MemorySnapshot): number =>
  MEMORY_FACT_KEYS.reduce((sum, key) => sum + snapshot[key].length, snapshot.recentTasks.length)

/** An empty one stays, with its time: the journals would bring everything back. Fails when a file can't be changed. */
export async function clearSnapshot(workspace: string): Promise<void> {
  const folder = workspaceOf(workspace)
  if (!folder || readNote(folder, SNAPSHOT_FILE) === null) return
  tell()
  await changeHistory(folder, HISTORY_FILE, () => [])
  storeOf(folder).change(({ version }) => ({
    ...emptySnapshot(folder),
    version: version + 1,
    updatedAt: Date.now(),
  }))
}
