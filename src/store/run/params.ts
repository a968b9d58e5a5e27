import type { AgentRunParams, RunTask } from '../../../shared/agentRun.ts'
import type { ModelConfig } from '../../../shared/providers.ts'
import type { ChatMessage, SessionRecord } from '../../../shared/session.ts'
import { pickLang } from '../../i18n/translator.ts'
import type { AppState } from '../state.ts'

/** The request for a run of the open conversation. */
export function runParams(
  task: RunTask,
  session: SessionRecord,
  model: ModelConfig,
  { settings, taskMode, wsPath }: AppState,
): AgentRunParams {
  return {
    task,
    sessionId: session.id,
    messages: rowsToSend(session.messages, task, settings.language),
    model,
    mode: settings.permissionMode,
    taskMode,
    workspace: workspaceOf(session, wsPath),
    mcpServers: (settings.mcpServers ?? []).filter(({ enabled }) => enabled),
  }
}

export const workspaceOf = ({ worktree }: SessionRecord, wsPath: string): string => worktree?.path ?? wsPath

const isOwn = ({ id }: ChatMessage): boolean => !id.startsWith('sys:')

/** What the model is to read. What was typed during a run is in the engine's hands already. */
export function rowsToSend(rows: ChatMessage[], task: RunTask, language: string): ChatMessage[] {
  const sent = sinceCompaction(rows).filter(
    (row) => isOwn(row) && row.model !== 'steer' && row.model !== 'queued',
  )
  const last = rows.findLast(
    (row) => row.role === 'user' && isOwn(row) && row.model !== 'queued' && row.content.trim() !== '',
  )
  const fallback = last ?? {
    id: `uid-synth-${Date.now()}`,
    role: 'user',
    kind: 'text',
    content: pickLang(language, TASK_TEXTS[task]),
    timestamp: Date.now(),
  }
  return (sent.length > 0 ? sent : [fallback]).map((row) => ({ ...row, streaming: false }))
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
