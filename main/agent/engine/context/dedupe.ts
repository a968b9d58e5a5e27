import { oneLine } from '../../../../shared/base/text.ts'
import type { ProviderMessage } from '../../providers/types.ts'

const MIN_CHARS = 256
const PREVIEW_CHARS = 48
const MAX_REFERENCE_CHARS = 320

/** The conversation for one request: a tool result that stands in it already is only pointed to. */
export function dedupeToolResults(messages: readonly ProviderMessage[]): ProviderMessage[] {
  const first = new Map<string, string>()
  return messages.map((message) => {
    if (message.role !== 'tool_result' || message.content.length < MIN_CHARS) return message
    const { content, callId } = message
    const earlier = first.get(content)
    if (earlier !== undefined) return { ...message, content: referenceTo(earlier, content) }
    first.set(content, callId)
    return message
  })
}

function referenceTo(callId: string, text: string): string {
  const tokens = Math.ceil(Buffer.byteLength(text) / 4)
  // A beginning is enough: nobody needs the whole text in one line for its first words.
  const preview = JSON.stringify(`${oneLine(text.slice(0, MIN_CHARS), PREVIEW_CHARS)}…`)
  const reference = `[token-economy: identical tool output omitted (${text.length} chars, ~${tokens} tokens saved). Full UNCHANGED output is in the earlier tool result ${callId}; preview: ${preview}.]`
  return reference.length <= MAX_REFERENCE_CHARS
    ? reference
    : `${reference.slice(0, MAX_REFERENCE_CHARS - 1)}]`
}
