import { messageOf } from '../../../../shared/base/messageOf.ts'
import type { ChatMessage } from '../../../../shared/session.ts'
import { logLine } from '../../../services/log/log.ts'
import { type MemorySnapshotInput, memorySnapshot } from '../../memory/snapshot/build.ts'
import type { MemoryFact, MemorySnapshot } from '../../memory/snapshot/record.ts'
import { renderMemorySnapshot } from '../../memory/snapshot/render.ts'
import { readMemorySnapshot } from '../../memory/snapshot/store.ts'
import type { ProviderMessage } from '../../providers/types.ts'
import { originalTaskText } from './originalTask.ts'

interface CompactionMemoryInput extends MemorySnapshotInput {
  /** What the model was sent, where the conversation does not tell the task. */
  head?: readonly ProviderMessage[]
  /** The conversation as the page has sent it. */
  rawMessages?: readonly ChatMessage[]
  /** False for a user who wants nothing learned about them. */
  includeUser?: boolean
}

interface CompactionMemory {
  originalTask: string
  snapshot: MemorySnapshot
  carryForward: CarryForward
  /** For the message that replaces the folded ones; empty when there is nothing to tell. */
  block: string
}

/** What survives the folding of a conversation beside its summary, also in later conversations. Never fails. */
export async function buildCompactionMemory(input: CompactionMemoryInput): Promise<CompactionMemory> {
  const { head, rawMessages = [], reason = 'auto-compact', includeUser = true, ...told } = input
  const task = originalTaskText(rawMessages, head)
  const snapshot = await memorySnapshot({ ...told, reason, originalTask: told.originalTask || task }).catch(
    (error) => {
      logLine('warn', 'memory', `The snapshot takes nothing in: ${messageOf(error)}`)
      return readMemorySnapshot(told.workspace)
    },
  )
  return {
    originalTask: task || snapshot.originalTask,
    snapshot,
    carryForward: buildCompactionCarryForward(snapshot),
    block: renderMemorySnapshot(snapshot, { task, includeUser }),
  }
}

interface CarryForward extends Pick<MemorySnapshot, 'version' | 'workspace' | 'updatedAt' | 'originalTask'> {
  decisions: string[]
  filesTouched: string[]
  preferences: string[]
  pendingSteps: string[]
  sources: string[]
}

/** The texts of a snapshot, without what is counted of them. */
function buildCompactionCarryForward(snapshot?: MemorySnapshot): CarryForward {
  const texts = (facts: readonly MemoryFact[] = []) => facts.map(({ text }) => text)
  return {
    version: snapshot?.version ?? 0,
    workspace: snapshot?.workspace ?? '',
    updatedAt: snapshot?.updatedAt ?? 0,
    originalTask: snapshot?.originalTask ?? '',
    decisions: texts(snapshot?.decisions),
    filesTouched: texts(snapshot?.filesTouched),
    preferences: texts(snapshot?.preferences),
    pendingSteps: texts(snapshot?.pendingSteps),
    sources: [...(snapshot?.sources ?? [])],
  }
}
