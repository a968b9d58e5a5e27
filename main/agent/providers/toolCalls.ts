import { randomUUID } from 'node:crypto'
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
  /** The provider's own id of the call. */
  sentId?: string
  /** The id under which everybody else knows it. */
  id?: string
  name: string
  args: string
  reportedAt: number
}

/** The calls of one answer, by the provider's index or a slot that the reader chose. */
export type ToolCallSlots = Map<number, ToolCallAccumulator>

/** A model that asks for so many has lost its way, and would go on as long as anybody listens. */
const MAX_CALLS = 1000

export function openToolCall(calls: ToolCallSlots, slot: number, name = ''): ToolCallAccumulator {
  if (calls.size === MAX_CALLS) throw new Error(`The model asked for over ${MAX_CALLS} tools in one answer.`)
  const call = { name, args: '', reportedAt: 0 }
  calls.set(slot, call)
  return call
}

/** Some servers call the first call of every turn "call_0": such a one gets an id of its own. */
export function nameToolCall(calls: ToolCallSlots, call: ToolCallAccumulator, id: string, args: StreamArgs) {
  if (!id || call.sentId === id) return
  const isTaken =
    [...calls.values()].some((other) => other !== call && other.id === id) ||
    args.messages.some(
      (row) => row.role === 'assistant' && row.toolCalls?.some((earlier) => earlier.id === id),
    )
  call.sentId = id
  call.id = isTaken ? newCallId() : id
}

/** In the form that every provider takes. */
const newCallId = () => randomUUID().replaceAll('-', '').slice(0, 9)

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

/** The last report of each call. One that the provider has never named gets an id that no other call has. */
export function finishToolCalls(calls: ToolCallSlots, args: StreamArgs) {
  for (const [slot, call] of calls) {
    call.id ||= newCallId()
    reportToolCall(calls, slot, args)
  }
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
