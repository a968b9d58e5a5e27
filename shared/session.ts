import type { FailureCode } from './run/failures.ts'
import type { KeptTurn } from './run/kept.ts'
import type { UsageRecord } from './run/usage.ts'

export type ChatRole = 'user' | 'assistant' | 'system' | 'tool'

/**
 * Whose words a row holds: the user's for the agent; an aside between the user and the program, which the model never
 * reads (its id begins with "sys:", by which older versions know it); or the engine's, the model's among them.
 */
export type RowOrigin = 'user' | 'aside' | 'engine'

/** One row of a conversation. Card rows carry a JSON object as their content. */
export interface ChatMessage {
  id: string
  role: ChatRole
  /** Rows of old sessions lack it: ask `originOf` or `isTyped`. */
  from?: RowOrigin
  /** Without one, the row is text. */
  kind?: 'text' | 'notice' | 'tool_call' | 'tool_result'
  content: string
  /** The model that spoke, or the tag of a card. */
  model?: string
  /** Why the run has failed, on the row that says so. */
  code?: FailureCode
  /** Of a notice, as the engine named it. */
  noticeKind?: string
  /** How often the same has happened, for a notice that counts. */
  times?: number
  toolName?: string
  toolCallId?: string
  resultOk?: boolean
  /** The call was not allowed to run: that is an answer, and no failure. */
  refused?: boolean
  /** On the first call of a turn: what its provider wants back. To be kept as it is, and shown to nobody. */
  kept?: KeptTurn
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
  /** An agent was at work when it was saved. Read again with this mark, the conversation was cut off. */
  atWork?: boolean
}
