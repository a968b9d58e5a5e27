import type { ProviderMessage } from '../../../providers/types.ts'

interface TailSize {
  messages: number
  chars: number
  resultChars: number
}

const MAX_WORDS_CHARS = 600

/** The end of a conversation in short, for a model that is to learn from it. */
export function transcriptTail(conversation: readonly ProviderMessage[], size: TailSize): string {
  let tail = ''
  for (const message of conversation.slice(-size.messages)) {
    const line = lineOf(message, size.resultChars)
    if (line) tail += `${tail && '\n'}${line}`
    if (tail.length > size.chars) break
  }
  return tail
}

function lineOf(message: ProviderMessage, resultChars: number): string {
  if (message.role === 'tool_result') return `[tool] ${message.content.slice(0, resultChars)}`
  const text = message.text?.slice(0, MAX_WORDS_CHARS) ?? ''
  return message.role === 'user' || text ? `[${message.role}] ${text}` : ''
}
