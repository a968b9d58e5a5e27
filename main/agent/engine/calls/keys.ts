import { createHash } from 'node:crypto'
import { isRecord } from '../../../../shared/base/isRecord.ts'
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
  return Object.fromEntries(
    Object.entries(value).map(([key, member]) => [key.toLowerCase(), normalizeToolArgsValue(member)]),
  )
}
