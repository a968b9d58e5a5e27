export type SubagentStatus = 'running' | 'done' | 'error' | 'aborted'

/** A row of the ledger of subagents. */
export interface SubagentRecord {
  id: string
  label: string
  role: string
  description: string
  prompt: string
  status: SubagentStatus
  done: number
  total: number
  startedAt: number
  endedAt?: number
  durationMs?: number
  workspace: string
  sessionId: string
  background: boolean
  attempt: number
  summary?: string
  error?: string
  step?: string
  pct?: number
  timeoutMs?: number
  timedOut?: true
  retryHint?: string
  toolCalls?: SubagentToolCall[]
}

export interface SubagentToolCall {
  name: string
  status: 'running' | 'done' | 'error'
  at: number
  toolCallId?: string
  input?: string
  output?: string
}

/** What the ledger tells the page. */
export interface SubagentEvent {
  type:
    | 'started'
    | 'toolcall'
    | 'progress'
    | 'finished'
    | 'failed'
    | 'aborted'
    | 'retried'
    | 'notice'
    | 'cleared'
  record?: SubagentRecord
  id?: string
  call?: SubagentToolCall
  toolCall?: SubagentToolCall
  pct?: number
  step?: string
  notice?: { text: string; kind: 'warn' | 'error'; subagentId: string }
}
