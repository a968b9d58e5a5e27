import { isRecord } from '../../../shared/base/isRecord.ts'
import { clipText } from '../../../shared/base/text.ts'
import type { ChatMessage, SessionRecord } from '../../../shared/session.ts'

const MAX_MESSAGES = 500
const MAX_RESULT_CHARS = 60 * 1024

/** A session as it is kept, made of whatever was handed in or read. */
export function normalizeRecord(
  raw: Partial<SessionRecord>,
  { id, createdAt, updatedAt }: Pick<SessionRecord, 'id' | 'createdAt' | 'updatedAt'>,
): SessionRecord {
  const messages = sanitizeMessages(raw.messages)
  return {
    ...raw,
    id,
    title: raw.title || 'Untitled',
    createdAt,
    updatedAt,
    messages,
    todos: Array.isArray(raw.todos) ? raw.todos : [],
    messageCount: messages.length,
    totalTokens: Number(raw.totalTokens) || 0,
    totalCostUsd: Number(raw.totalCostUsd) || 0,
  }
}

/** The newest messages, with long tool results cut. */
function sanitizeMessages(messages: unknown): ChatMessage[] {
  return Array.isArray(messages) ? messages.slice(-MAX_MESSAGES).map(withShortResult) : []
}

function withShortResult(message: ChatMessage): ChatMessage {
  const isResult = isRecord(message) && message.kind === 'tool_result' && typeof message.content === 'string'
  return isResult ? { ...message, content: clipText(message.content, MAX_RESULT_CHARS) } : message
}
