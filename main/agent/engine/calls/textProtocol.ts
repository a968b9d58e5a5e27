import { randomUUID } from 'node:crypto'
import { isRecord } from '../../../../shared/base/isRecord.ts'
import { canonicalJson } from '../../../services/canonicalJson.ts'
import { DROPPED_TOOL_BLOCK } from '../../prompts/engineTexts.ts'
import type { ProviderToolCall } from '../../providers/types.ts'
import { parseToolArgs } from './parseArgs.ts'

/*
 * Models without native tool calls write them into their answer:
 *
 *     ```varova-tool
 *     {"tool": "read_file", "args": {"path": "a.txt"}}
 *     ```
 */

const FENCE = '```varova-tool'

// Only backticks that begin or end a line close a block. Any others stand inside the JSON, whose own lines are escaped:
// a README with code in it, for one.
const BLOCK = /```varova-tool[ \t]*\r?\n([\s\S]*?)(?:^[ \t]*```|```[ \t]*\r?$)/gm
/** Read or not: what stands beside the opening fence is no call. */
const ANY_BLOCK = /```varova-tool[\s\S]*?(?:^[ \t]*```|```[ \t]*\r?$)/gm

const MAX_TEXT_CALLS = 8

/** The blocks of a text, closed or not. A fence inside another block is none. */
export const countToolFences = (text: string): number =>
  text.replace(ANY_BLOCK, FENCE).split(FENCE).length - 1

/** The calls in a text. A block that names no known tool, or repeats an earlier one, gives none. */
export function parseTextToolCalls(text: string, isKnown: (name: string) => boolean): ProviderToolCall[] {
  const calls = new Map<string, ProviderToolCall>()
  for (const [, body = ''] of text.matchAll(BLOCK)) {
    if (calls.size === MAX_TEXT_CALLS) break
    const call = readBlock(body)
    if (!call || !isKnown(call.name)) continue
    const key = `${call.name}\0${canonicalJson(call.args)}`
    if (calls.has(key)) continue
    const id = `txt_${calls.size}_${randomUUID().slice(0, 8)}`
    calls.set(key, { id, name: call.name, args: JSON.stringify(call.args) })
  }
  return [...calls.values()]
}

function readBlock(body: string): { name: string; args: object } | null {
  const read = parseToolArgs(body)
  if (!read) return null
  const { parsed, envelopeName } = read
  if (envelopeName) return { name: envelopeName, args: parsed }
  const name = typeof parsed.tool === 'string' ? parsed.tool : parsed.name
  if (typeof name !== 'string') return null
  return { name, args: isRecord(parsed.args) ? parsed.args : parsed }
}

/** The text without its blocks, for the reader and for the model's memory of what it said. */
export function stripTextToolBlocks(text: string): string {
  return text
    .replace(BLOCK, '')
    .replace(/\n{3,}/g, '\n\n')
    .trim()
}

/** Puts a note in place of every closed block that is left, so that the model writes it again. */
export function markDroppedBlocks(text: string): string {
  return text.replace(ANY_BLOCK, DROPPED_TOOL_BLOCK)
}
