import type { ModelConfig } from '../../../shared/models/providers.ts'
import { originOf } from '../../../shared/run/rows.ts'
import type { AgentRunParams, RunTask } from '../../../shared/run/run.ts'
import type { ChatMessage, SessionRecord } from '../../../shared/session.ts'
import { pickLang } from '../../i18n/translator.ts'
import type { AppState } from '../state.ts'

/** The request for a run of the open conversation. */
export function runParams(
  task: RunTask,
  session: SessionRecord,
  model: ModelConfig,
  { settings, taskMode, workspace, heldRows }: AppState,
): AgentRunParams {
  return {
    task,
    sessionId: session.id,
    messages: rowsToSend(session.messages, task, settings.language, heldRows),
    model,
    mode: settings.permissionMode,
    taskMode,
    workspace: workspaceOf(session, workspace),
    mcpServers: (settings.mcpServers ?? []).filter(({ enabled }) => enabled),
  }
}

/** Where a conversation works: in the worktree that it is bound to, else in the open folder. */
export const workspaceOf = (session: SessionRecord | null, workspace: string): string =>
  session?.worktree?.path ?? workspace

/** What the model is to read. The rows that the engine holds are missing: it delivers them itself. */
export function rowsToSend(
  rows: ChatMessage[],
  task: RunTask,
  language: string,
  held: readonly string[] = [],
): ChatMessage[] {
  const sent = sinceCompaction(rows).filter((row) => originOf(row) !== 'aside' && !held.includes(row.id))
  if (sent.length > 0) return sent.map((row) => ({ ...row, streaming: false }))
  const content = pickLang(language, TASK_TEXTS[task])
  const now = Date.now()
  const row = { id: `uid-synth-${now}`, kind: 'text', content, timestamp: now, streaming: false } as const
  return [{ ...row, role: 'user', from: 'engine' }]
}

/** The summary that took the place of what it covers, and what was said since. */
function sinceCompaction(rows: ChatMessage[]): ChatMessage[] {
  const isSummary = (row: ChatMessage) => typeof row.covers === 'string'
  // Each summary was put in front of all that stood there.
  const newest = rows.find(isSummary)
  if (!newest) return rows
  const covered = rows.findLastIndex((row) => row.id === newest.covers)
  return [newest, ...rows.slice(covered + 1).filter((row) => !isSummary(row))]
}

const TASK_TEXTS = {
  compact: { en: 'Summarize and compact the conversation context', ar: 'لخّص واضغط سياق المحادثة' },
  init: { en: '/init', ar: '/init' },
  chat: { en: 'Continue the task', ar: 'أكمل المهمة' },
}
