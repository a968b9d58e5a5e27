import type { ProviderMessage } from '../../providers/types.ts'
import { sizeOf } from './messageSize.ts'

/**
 * Where the part of a conversation begins that stays word for word when the rest is folded into a summary. Below 2
 * there is nothing to fold.
 *
 * @param room how much stays, in characters
 * @param mostRoom how much may stay for the sake of the last two tool results
 */
export function tailStart(messages: readonly ProviderMessage[], room: number, mostRoom: number): number {
  // The last message is what the model has to answer: it stays, however long it is.
  let start = Math.max(0, messages.length - 1)
  let size = sizeOf(messages.slice(start))
  for (; start > 1; start--) {
    size += sizeOf(messages.slice(start - 1, start))
    if (size > room) break
  }
  const results = keepLastToolResults(messages)
  if (results < start && sizeOf(messages.slice(results)) <= mostRoom) start = results
  // A result is not sent without the message that holds its call.
  while (start > 1 && messages[start]?.role === 'tool_result') start--
  return start
}

/** The place of the last tool result but one, or of the only one; the end of the conversation when there is none. */
function keepLastToolResults(messages: readonly ProviderMessage[]): number {
  const results = [...messages.keys()].filter((at) => at > 0 && messages[at]?.role === 'tool_result')
  return results.at(-2) ?? results[0] ?? messages.length
}

const MAX_ANSWER_CHARS = 4_000
const MAX_RESULT_CHARS = 800

/**
 * A message in plain words, for a call that offers no tools: it may hold neither calls nor results.
 *
 * @param isShort for a model that cannot read all of it otherwise
 */
export function inPlainWords(message: ProviderMessage, isShort: boolean): ProviderMessage {
  const share = isShort ? 0.25 : 1
  switch (message.role) {
    case 'assistant': {
      const text = message.text?.slice(0, MAX_ANSWER_CHARS * share)
      return { role: 'assistant', text: text || '(tool-use step)' }
    }
    case 'tool_result':
      return { role: 'user', text: `[tool result] ${message.content.slice(0, MAX_RESULT_CHARS * share)}` }
    case 'user':
      return isShort ? { role: 'user', text: message.text.slice(0, MAX_ANSWER_CHARS) } : message
  }
}
