import type { ProviderMessage } from '../../providers/types.ts'
import { messageSize } from './messageSize.ts'
import { stashResult } from './recallVault.ts'

const MAX_CHARS = 2_400
const RECENT = 6
const STUB = '[pruned'

/**
 * Puts the large results that have grown old into the vault, and a line with their handles in their places. Errors and
 * pictures stay. Returns by how much the conversation has become shorter.
 */
export function pruneToolResults(sessionId: string, messages: ProviderMessage[]): number {
  let saved = 0
  for (const at of oldResults(messages)) {
    const message = messages[at]
    if (message?.role !== 'tool_result') continue
    const { callId, content } = message
    const tool = toolOf(messages, at, callId)
    const handle = stashResult(sessionId, callId, { tool, content })
    const stub = `${STUB} to save context — full ${content.length}-char result from ${tool} is retrievable] Call recall_result with id="${handle}" if you need the original text.`
    const pruned: ProviderMessage = { role: 'tool_result', callId, content: stub, isError: false }
    messages[at] = pruned
    saved += messageSize(message) - messageSize(pruned)
  }
  return saved
}

/** The places of those that are to go, the oldest first. It is asked in every turn, so it makes no lists on the way. */
function oldResults(messages: readonly ProviderMessage[]): number[] {
  const old: number[] = []
  let recent = 0
  for (let at = messages.length - 1; at >= 0; at--) {
    const message = messages[at]
    if (message?.role !== 'tool_result' || message.isError || message.images?.length) continue
    if (recent < RECENT) recent++
    else if (message.content.length > MAX_CHARS && !message.content.startsWith(STUB)) old.push(at)
  }
  return old.reverse()
}

/** Some servers name their calls anew in every turn, so the nearest one before the result is meant. */
function toolOf(messages: readonly ProviderMessage[], result: number, callId: string): string {
  for (let at = result - 1; at >= 0; at--) {
    const message = messages[at]
    const call = message?.role === 'assistant' && message.toolCalls?.find(({ id }) => id === callId)
    if (call) return call.name
  }
  return 'unknown_tool'
}
