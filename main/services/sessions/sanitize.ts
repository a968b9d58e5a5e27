import { isRecord } from '../../../shared/base/isRecord.ts'
import { clipText } from '../../../shared/base/text.ts'
import { splitPictures } from '../../../shared/run/pictures.ts'
import type { ChatMessage, SessionRecord } from '../../../shared/session.ts'
import { headingWithoutSecrets } from '../safety/credentials.ts'

const MAX_MESSAGES = 500
const MAX_RESULT_CHARS = 60 * 1024
/** For the pictures of tools, the newest first. The list of sessions reads a changed file whole. */
const MAX_PICTURE_CHARS = 4 * 1024 * 1024

/** A session as it is kept, made of whatever was handed in or read. */
export function normalizeRecord(
  raw: Partial<SessionRecord>,
  { id, createdAt, updatedAt }: Pick<SessionRecord, 'id' | 'createdAt' | 'updatedAt'>,
): SessionRecord {
  const messages = sanitizeMessages(raw.messages)
  return {
    ...raw,
    id,
    title: titleOf(raw),
    createdAt,
    updatedAt,
    messages,
    todos: Array.isArray(raw.todos) ? raw.todos : [],
    messageCount: messages.length,
    totalTokens: Number(raw.totalTokens) || 0,
    totalCostUsd: Number(raw.totalCostUsd) || 0,
  }
}

/** The list shows it everywhere, so it tells nothing that only the conversation may. */
export const titleOf = ({ title }: Partial<SessionRecord>): string =>
  (typeof title === 'string' && headingWithoutSecrets(title)) || 'Untitled'

/** The newest messages, with long tool results cut. */
function sanitizeMessages(messages: unknown): ChatMessage[] {
  if (!Array.isArray(messages)) return []
  let room = MAX_PICTURE_CHARS
  const newestFirst = messages
    .slice(-MAX_MESSAGES)
    .reverse()
    .map((message: ChatMessage) => {
      if (!isLongResult(message)) return message
      const { text, images } = splitPictures(message.content)
      if (images.length > 0) room -= message.content.length
      return images.length > 0 && room >= 0
        ? message
        : { ...message, content: clipText(text, MAX_RESULT_CHARS) }
    })
  return newestFirst.reverse()
}

const isLongResult = (message: ChatMessage): boolean =>
  isRecord(message) &&
  message.kind === 'tool_result' &&
  typeof message.content === 'string' &&
  message.content.length > MAX_RESULT_CHARS
