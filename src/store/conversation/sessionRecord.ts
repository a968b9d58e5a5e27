import type { SessionMeta, SessionRecord } from '../../../shared/session.ts'
import { addUsage } from '../../lib/usage.ts'
import { appendReply, endStreaming } from '../events/rows.ts'
import { lastUserTask } from '../run/report.ts'
import { NO_USAGE } from '../state/conversation.ts'
import type { AppState } from '../state.ts'

/** The conversation as it is saved. */
export function recordOf(session: SessionRecord, todos: AppState['todos'], atWork: boolean): SessionRecord {
  const usages = session.messages.flatMap(({ usage }) => (usage ? [usage] : []))
  const sum = (count: (usage: (typeof usages)[number]) => number) =>
    usages.reduce((total, usage) => total + (count(usage) || 0), 0)
  return {
    ...session,
    messages: endStreaming(session.messages),
    todos,
    messageCount: session.messages.length,
    totalTokens: sum((usage) => (usage.inputTokens ?? 0) + (usage.outputTokens ?? 0)),
    totalCostUsd: sum((usage) => usage.costUsd),
    updatedAt: Date.now(),
    ...(atWork && { atWork }),
  }
}

/** The conversation as it is opened again. One that was cut off says so, and can go on. */
export function openedRecord(
  { atWork, ...stored }: SessionRecord,
  cutOff: string,
): { session: SessionRecord } & Pick<AppState, 'continueHint'> {
  const messages = endStreaming(stored.messages)
  if (!atWork) return { session: { ...stored, messages }, continueHint: null }
  const task = lastUserTask(messages)
  const told = appendReply(messages, { kind: 'notice', noticeKind: 'stop', content: cutOff })
  return {
    session: { ...stored, messages: told },
    continueHint: task ? { task, reason: 'truncated' } : null,
  }
}

/** What was sent into the conversation and still waits in the engine's queue. */
export function waitingIn(
  { messages }: SessionRecord,
  heldRows: readonly string[],
): Pick<AppState, 'queuedItems' | 'queuedCount'> {
  const queuedItems = messages.filter(({ id }) => heldRows.includes(id)).map(({ content }) => content)
  return { queuedItems, queuedCount: queuedItems.length }
}

/** The conversation's row in the list. */
export function entryOf({ messages, todos, ...session }: SessionRecord): SessionMeta {
  const { id, title, createdAt, updatedAt, workspace, worktree, model } = session
  const { messageCount, totalTokens, totalCostUsd } = session
  return {
    id,
    title,
    createdAt,
    updatedAt,
    ...(workspace && { workspace }),
    ...(worktree && { worktree }),
    ...(model && { model }),
    messageCount,
    totalTokens,
    totalCostUsd,
  }
}

/** What the conversation has used so far. An old record may know only its totals. */
export function usageOf(session: SessionRecord): Pick<AppState, 'sessionUsage' | 'lastTurnUsage'> {
  const usages = session.messages.flatMap(({ usage }) => (usage ? [usage] : []))
  const sum = usages.reduce(addUsage, NO_USAGE)
  const { totalTokens, totalCostUsd } = session
  const last = usages.at(-1)
  const counted = sum.inputTokens + sum.outputTokens > 0 || !(totalTokens > 0 || totalCostUsd > 0)
  return {
    sessionUsage: counted ? sum : { inputTokens: totalTokens, outputTokens: 0, costUsd: totalCostUsd },
    // A row holds what its whole run has used; the context window holds no more than the last call.
    lastTurnUsage: last?.attempts?.at(-1) ?? last ?? null,
  }
}
