import type { UsageRecord } from './run/usage.ts'

export type ChatRole = 'user' | 'assistant' | 'system' | 'tool'

/** One row of a conversation. Card rows carry a JSON object as their content. */
export interface ChatMessage {
  id: string
  role: ChatRole
  /** Without one, the row is text. */
  kind?: 'text' | 'notice' | 'tool_call' | 'tool_result'
  content: string
  /** The model that spoke, or the tag of a card. */
  model?: string
  /** Of a notice, as the engine named it. */
  noticeKind?: string
  toolName?: string
  toolCallId?: string
  resultOk?: boolean
  usage?: UsageRecord
  thinking?: string
  thinkMs?: number
  /** Data addresses of the pictures that belong to the row. */
  images?: string[]
  timestamp: number
  streaming?: boolean
  [member: string]: unknown
}

export type TodoStatus = 'pending' | 'in_progress' | 'completed'

export interface TodoItem {
  id: string
  content: string
  status: TodoStatus
}

/** The working copy that a conversation is bound to. */
export interface SessionWorktree {
  name: string
  path: string
  branch: string
}

/** A row of the session list. */
export interface SessionMeta {
  id: string
  title: string
  createdAt: number
  updatedAt: number
  workspace?: string
  worktree?: SessionWorktree
  model?: string
  messageCount: number
  totalTokens: number
  totalCostUsd: number
}

/** A saved conversation. */
export interface SessionRecord extends SessionMeta {
  messages: ChatMessage[]
  todos: TodoItem[]
}
