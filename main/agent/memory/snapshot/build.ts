/*
 * Brings a folder's memory snapshot up to date with what the caller, the playbook and the journal
 * tell. The playbook is loaded first; the rest happens in one synchronous step from the old
 * snapshot to the new, which changeSnapshot applies to the folder. In that step tasks come first,
 * then the four lists of facts, then the source labels.
 */
import { workspaceOf } from '../folderStore.ts'
import { loadPlaybook } from '../playbook/store.ts'
import {
  emptySnapshot,
  type Intake,
  MEMORY_FACT_KEYS,
  type MemoryFactKey,
  type MemorySnapshot,
  mergeFacts,
  withSources,
  withTasks,
} from './record.ts'
import { readJournalFacts, readPlaybookFacts } from './sources.ts'
import { changeSnapshot, snapshotFolder } from './store.ts'
import { factsOfSummary } from './summary.ts'

/** What the caller has to tell, beside what the disk holds. */
export interface MemorySnapshotInput extends Partial<Record<MemoryFactKey, readonly string[]>> {
  workspace: string
  sessionId?: string | undefined
  /** Of a conversation that was folded. */
  summary?: string
  /**
   * Goes in before all other tasks, so it becomes the first task of a snapshot that has none yet.
   */
  originalTask?: string
  tasks?: readonly string[]
  reason?: string
}

/** Takes in all that is new, and returns the snapshot as it is then. Never fails. */
export async function memorySnapshot(input: MemorySnapshotInput): Promise<MemorySnapshot> {
  const folder = await snapshotFolder(input.workspace)
  const playbook = readPlaybookFacts(await loadPlaybook(input.workspace))
  // Works on the snapshot it is handed, not on one read earlier here.
  const step = (before: MemorySnapshot) => refreshed(before, input, playbook)
  // Without a folder the same step runs on an empty snapshot, and the result is only returned.
  return folder
    ? changeSnapshot(folder, (input.reason ?? 'compaction').slice(0, 120), step)
    : step(emptySnapshot(workspaceOf(input.workspace)))
}

function refreshed(
  before: MemorySnapshot,
  input: MemorySnapshotInput,
  playbook: ReturnType<typeof readPlaybookFacts>,
): MemorySnapshot {
  const now = Date.now()
  // The time of the last refresh, taken from the old snapshot: the journal is read from there on,
  // while the new snapshot already carries the present time.
  const { workspace, updatedAt } = before
  const journal = readJournalFacts({ workspace, sessionId: input.sessionId, since: updatedAt })
  const told = factsOfSummary(input.summary ?? '')

  // The order matters, as withTasks puts each new task in front: A, B, C end up as C, B, A. Empty
  // ones are skipped.
  const tasks = [input.originalTask ?? '', ...told.goals, journal.task, ...(input.tasks ?? [])]
  const next = withTasks({ ...before, version: before.version + 1, updatedAt: now }, tasks)

  // The first source to bring a text is the one recorded, so the caller's come first. Only isNew
  // raises a count: a preference at 3 that both the caller and the playbook tell goes to 4, not 5.
  const intakes: Record<MemoryFactKey, Intake[]> = {
    decisions: [
      { source: 'compaction', texts: [...(input.decisions ?? []), ...told.decisions], isNew: true },
      { source: 'playbook', texts: playbook.decisions },
      { source: 'journal', texts: journal.decisions },
    ],
    filesTouched: [
      { source: 'compaction', texts: [...(input.filesTouched ?? []), ...told.files], isNew: true },
      { source: 'journal', texts: journal.files },
    ],
    preferences: [
      { source: 'engine', texts: input.preferences ?? [], isNew: true },
      { source: 'playbook', texts: playbook.preferences },
      { source: 'journal', texts: journal.preferences },
    ],
    pendingSteps: [
      { source: 'compaction', texts: [...(input.pendingSteps ?? []), ...told.pending], isNew: true },
      { source: 'journal', texts: journal.pending },
    ],
  }
  // Writes to the copy; the snapshot that came in keeps its lists.
  for (const key of MEMORY_FACT_KEYS) next[key] = mergeFacts(next[key], intakes[key], now)

  // The last two labels are given at each refresh. withSources adds them to the earlier ones
  // without repeating any.
  const labels = [
    playbook.decisions.length + playbook.preferences.length > 0 && 'playbook',
    journal.decisions.length + journal.files.length > 0 && 'journal',
    'compaction',
    'summary',
  ]
  return withSources(
    next,
    labels.filter((label) => label !== false),
  )
}
