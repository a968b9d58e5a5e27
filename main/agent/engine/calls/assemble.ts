import { parseRecord } from '../../../../shared/base/parseRecord.ts'
import type { ToolDef } from '../../../../shared/tools/types.ts'
import { TEMP_TOOL_ID_PREFIX } from '../../providers/toolCalls.ts'
import type { ProviderToolCall } from '../../providers/types.ts'
import { getToolDefs } from '../../tools/definitions.ts'
import { parseToolArgs } from './parseArgs.ts'
import {
  countToolFences,
  markDroppedBlocks,
  parseTextToolCalls,
  stripTextToolBlocks,
} from './textProtocol.ts'

/** The calls of one answer by their ids, in the order in which they came. A later report replaces an earlier one. */
export type PendingCalls = Map<string, { name: string; args: string }>

export interface AssembledCalls {
  calls: ProviderToolCall[]
  /** The answer's text without the calls that were written into it. */
  text: string
  /** The calls come from the text. */
  fromText: boolean
  /** Blocks in the text that gave no call. */
  dropped: number
}

/** One clean list of calls from whatever the model produced. Calls of the protocol's own win over written ones. */
export function assembleCalls(
  pending: PendingCalls,
  text: string,
  offered: readonly ToolDef[],
): AssembledCalls {
  const isKnown = (name: string) => [...offered, ...getToolDefs([])].some((def) => def.name === name)
  pruneTempToolCalls(pending)
  const native = withoutRepeats(pending).map((call) => repaired(call, isKnown))

  const fences = countToolFences(text)
  const written = native.length === 0 && fences > 0 ? parseTextToolCalls(text, isKnown) : []
  const fromText = written.length > 0
  return {
    calls: fromText ? written : native,
    text: fences > 0 ? markDroppedBlocks(fromText ? stripTextToolBlocks(text) : text) : text,
    fromText,
    dropped: fences - written.length,
  }
}

/** Drops the early reports of calls that have meanwhile come under their real ids. */
function pruneTempToolCalls(pending: PendingCalls): void {
  const isTemporary = (id: string) => id.startsWith(TEMP_TOOL_ID_PREFIX)
  const final = [...pending].filter(([id]) => !isTemporary(id)).map(([, call]) => call)
  for (const [id, early] of pending) {
    const isReplaced = ({ name, args }: { name: string; args: string }) =>
      name === early.name && (args.startsWith(early.args) || !parseRecord(early.args))
    if (isTemporary(id) && final.some(isReplaced)) pending.delete(id)
  }
}

function withoutRepeats(pending: PendingCalls): ProviderToolCall[] {
  const first = new Map<string, ProviderToolCall>()
  for (const [id, { name, args }] of pending) {
    const key = `${name}\0${args}`
    if (!first.has(key)) first.set(key, { id, name, args })
  }
  return [...first.values()]
}

function repaired(call: ProviderToolCall, isKnown: (name: string) => boolean): ProviderToolCall {
  // A call without arguments comes without any text.
  if (call.args.trim() === '') return { ...call, args: '{}' }
  const read = parseToolArgs(call.args)
  if (!read) return call
  const { parsed, envelopeName } = read
  if (envelopeName && !isKnown(call.name) && isKnown(envelopeName))
    return { ...call, name: envelopeName, args: JSON.stringify(parsed) }
  // What looks like a wrapper may be the tool's own arguments.
  return parseRecord(call.args) ? call : { ...call, args: JSON.stringify(parsed) }
}
