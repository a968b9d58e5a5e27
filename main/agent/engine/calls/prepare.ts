import { parseRecord } from '../../../../shared/base/parseRecord.ts'
import type { KeptTurn } from '../../../../shared/run/kept.ts'
import type { ProviderToolCall } from '../../providers/types.ts'
import type { ToolArgs, ToolOutcome } from '../../toolkit/context.ts'
import { malformedToolCallKey, normalizedToolCallKey, toolCallHash } from './keys.ts'

/** One call, ready to run. */
export interface PreparedCall extends ProviderToolCall {
  parsed: ToolArgs
  /** The arguments are no JSON object; the model is told so, and nothing runs. */
  invalid: boolean
  /** The same for calls with the same arguments; empty for an invalid call. */
  fingerprint: string
  /** The same for calls that mean the same. */
  loopKey: string
  /** Of the whole turn, on its first call. */
  kept?: KeptTurn
}

/** How a call ended. */
export interface CallOutcome extends ToolOutcome {
  /** It had failed twice before and was answered without running. */
  blocked?: boolean
  /** What the user's hooks say to it. It stands below the answer, but is no part of why a call has failed. */
  hookNotes?: string
}

export function prepareCall(call: ProviderToolCall): PreparedCall {
  const { name, args } = call
  const parsed = parseRecord(args)
  if (!parsed)
    return { ...call, parsed: {}, invalid: true, fingerprint: '', loopKey: malformedToolCallKey(name, args) }
  return {
    ...call,
    parsed,
    invalid: false,
    fingerprint: toolCallHash(name, parsed),
    loopKey: normalizedToolCallKey(name, parsed),
  }
}
