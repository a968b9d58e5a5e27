import { isTyped } from '../../../../shared/run/rows.ts'
import type { ChatMessage } from '../../../../shared/session.ts'
import type { ProviderMessage } from '../../providers/types.ts'

const MAX_CHARS = 1_200

/**
 * What the user first asked for, which a long run must not forget: in the rows of the conversation, else in what the
 * model was sent. Empty when nobody has asked for anything.
 */
export function originalTaskText(
  rows: readonly ChatMessage[],
  messages: readonly ProviderMessage[] = [],
): string {
  const sent = messages.flatMap((message): ChatMessage[] =>
    message.role === 'user' ? [{ id: '', role: 'user', content: message.text, timestamp: 0 }] : [],
  )
  const first = [...rows, ...sent].find((row) => isTyped(row) && row.content.trim() !== '')
  return first?.content.trim().slice(0, MAX_CHARS) ?? ''
}
