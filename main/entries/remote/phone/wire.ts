/* What the desktop tells the page on the phone. The names are a wire format. */

export interface PhoneState {
  ok: true
  app: string
  version: string
  workspace: string
  sessionTitle: string
  running: boolean
  pendingApproval: PhoneCard | null
  todos: PhoneTodo[]
  usage: PhoneUsage
  messages: PhoneRow[]
  /** Provider and model, with a "/" between them. */
  model: string
}

/** A request that waits for its answer. */
export interface PhoneCard {
  requestId: string
  title: string
  titleArabic: string
  kind: string
  preview?: string
}

export interface PhoneRow {
  role: 'assistant' | 'tool'
  /** Empty for what the model says or thinks. */
  kind: '' | 'tool_call' | 'tool_result' | 'notice' | 'error' | 'state'
  /** Thoughts begin with "[thinking] ". */
  text: string
  at: number
  toolName?: string
  failed?: true
}

export interface PhoneTodo {
  text: string
  status: string
}

export interface PhoneUsage {
  inputTokens: number
  outputTokens: number
  costUsd: number
}
