import type { UsageRecord } from './usage.ts'

export type ChatRole = 'user' | 'assistant' | 'system' | 'tool'

/** One row of a conversation. Card rows carry a JSON object as their content. */
export interface ChatMessage {
  id: string
  role: ChatRole
  /** "text", "tool_call", "tool_result", "notice", or the name of a card. */
  kind: string
  content: string
  /** The model that spoke, or the tag of a card. */
  model?: string
  toolName?: string
  toolCallId?: string
  resultOk?: boolean
  usage?: UsageRecord
  reasoning?: string
  /** Data addresses of the pictures that belong to the row. */
  images?: string[]
  createdAt: number
  streaming?: boolean
  [member: string]: unknown
}

export type TodoStatus = 'pending' | 'in_progress' | 'completed'

export interface TodoItem {
  id: string
  content: string
  status: TodoStatus
}

/** A row of the session list. */
export interface SessionMeta {
  id: string
  title: string
  createdAt: number
  updatedAt: number
  workspace?: string
  worktree?: string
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
