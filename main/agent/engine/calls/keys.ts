import { createHash } from 'node:crypto'
import { isRecord } from '../../../../shared/isRecord.ts'
import { canonicalJson } from '../../../services/canonicalJson.ts'
import type { ToolArgs } from '../../toolkit/context.ts'

/** Equal for calls with exactly the same arguments. */
export function toolCallHash(name: string, args: unknown): string {
  return createHash('sha1')
    .update(`${name}\0${canonicalJson(args)}`)
    .digest('hex')
}

/** Equal also for arguments that differ only in slashes, blanks around them, or the letter case of their names. */
export function normalizedToolCallKey(name: string, args: ToolArgs): string {
  return toolCallHash(name.trim().toLowerCase(), normalizeToolArgsValue(args))
}

/** Equal for texts that are damaged in nearly the same way. */
export function malformedToolCallKey(name: string, text: string): string {
  const bare = text.replace(/\s/g, '')
  let end = bare.length
  while (end > 0 && '}\'"`'.includes(bare.charAt(end - 1))) end--
  return `malformed\0${name.trim().toLowerCase()}\0${bare.slice(0, Math.min(end, 4000))}`
}

function normalizeToolArgsValue(value: unknown): unknown {
  if (typeof value === 'string')
    return value
      .trim()
      .replace(/[\\/]+/g, '/')
      .replace(/^[A-Z](?=:\/)/, (drive) => drive.toLowerCase())
  if (Array.isArray(value)) return value.map(normalizeToolArgsValue)
  if (!isRecord(value)) return value
  const members = Object.entries(value).sort(([a], [b]) => (a < b ? -1 : 1))
  return Object.fromEntries(
    members.map(([key, member]) => [key.toLowerCase(), normalizeToolArgsValue(member)]),
  )
}

/** What a failed tool's answer says to do: behind "Fix:", behind its last dash, or its last line. */
export function actionableFixFrom(output: string): string {
  const lines = output.split(/\r?\n/).map((line) => line.trim())
  const last = lines.findLast((line) => line !== '') ?? 'Change the arguments or use a different tool.'
  const line = last.replace(/^\[[^\]]*\]\s*/, '').replace(/^system note\s*/i, '')
  const named = /(?:^|\s)(?:Fix|FIX|fix)\s*[:：](.*)$/.exec(line)?.[1]?.trim() ?? ''
  const tail = /\s[—–-]\s([^—–-]{8,})$/.exec(line)?.[1]?.trim()
  return (named.length >= 8 ? named : (tail ?? line)).slice(0, 320)
}
