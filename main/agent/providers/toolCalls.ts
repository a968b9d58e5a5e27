import { isRecord } from '../../../shared/base/isRecord.ts'
import { messageOf } from '../../../shared/base/messageOf.ts'
import { parseRecord } from '../../../shared/base/parseRecord.ts'
import type { StreamArgs } from './types.ts'

/** Begins the id of a call that the provider has not named yet. */
export const TEMP_TOOL_ID_PREFIX = 'varova_tmp_'

/** The least time between two partial reports of one call. */
const TOOL_USE_EMIT_INTERVAL_MS = 300

/** One tool call while it streams. */
export interface ToolCallAccumulator {
  id?: string
  name: string
  args: string
  reportedAt: number
}

/** The calls of one answer, by the provider's index or a slot that the reader chose. */
export type ToolCallSlots = Map<number, ToolCallAccumulator>

export function openToolCall(calls: ToolCallSlots, slot: number, known: { id?: string; name?: string } = {}) {
  const call: ToolCallAccumulator = { name: '', args: '', reportedAt: 0, ...known }
  calls.set(slot, call)
  return call
}

const tempToolId = (slot: number) => `${TEMP_TOOL_ID_PREFIX}call_${slot}`

/** Adds a piece of the arguments and, now and then, reports the call as far as it has come. */
export function appendToolArgs(calls: ToolCallSlots, slot: number, piece: string, args: StreamArgs) {
  const call = calls.get(slot)
  if (!call || piece === '') return
  call.args += piece
  const now = Date.now()
  if (now - call.reportedAt < TOOL_USE_EMIT_INTERVAL_MS) return
  if (reportToolCall(calls, slot, args)) call.reportedAt = now
}

/** A call without a name is never reported. */
export function reportToolCall(calls: ToolCallSlots, slot: number, { onToolUse }: StreamArgs): boolean {
  const call = calls.get(slot)
  if (!call?.name) return false
  onToolUse(call.id || tempToolId(slot), call.name, call.args)
  return true
}

/** The arguments for a protocol that takes them as text: always the text of an object. */
export const safeToolArguments = (args: string): string => (parseRecord(args) ? args : '{}')

/** The arguments for a protocol that takes them as an object. */
export function safeToolInput(args: string): object {
  try {
    const value: unknown = JSON.parse(args)
    return isRecord(value) ? value : {}
  } catch (error) {
    console.warn(`[providers] safeJsonParse failed (${messageOf(error)}) — input: ${args.slice(0, 200)}`)
    return {}
  }
}
