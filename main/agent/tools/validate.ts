import type { JsonSchema, ToolDef } from '../../../shared/tools/types.ts'
import { jsonTypeOf } from '../toolkit/args.ts'
import type { ToolArgs } from '../toolkit/context.ts'

/**
 * The first argument that the tool's schema refuses, as a text for the model; null when all pass.
 * Only the outermost values are looked at. The tools of a server are checked by the server.
 */
export function validateToolArgs(name: string, def: ToolDef | undefined, args: ToolArgs): string | null {
  if (!def || def.kind === 'mcp') return null
  const { properties = {}, required = [] } = def.parameters
  for (const key of required) {
    if (isAbsent(args[key]))
      return `Missing required parameter: ${key} (for ${name}, expected a non-empty ${properties[key]?.type ?? 'value'}). Re-emit the call with "${key}" included.`
  }
  for (const [key, schema] of Object.entries(properties)) {
    const fault = isAbsent(args[key]) ? null : faultOf(key, schema, args[key])
    if (fault !== null) return `Invalid arguments for ${name}: ${fault}`
  }
  return null
}

const isAbsent = (value: unknown) => value === undefined || value === null

function faultOf(key: string, schema: JsonSchema, value: unknown): string | null {
  const rule = TYPE_RULES[schema.type ?? '']
  if (rule && !rule.accepts(value))
    return `"${key}" must be ${rule.expected} (received ${jsonTypeOf(value)}).${rule.advice?.(key) ?? ''}`
  const allowed = (schema.enum ?? []).filter((entry) => typeof entry === 'string')
  if (typeof value !== 'string' || allowed.length === 0 || allowed.includes(value)) return null
  return `"${key}" must be one of ${allowed.join(' | ')} (received "${value}"). Re-emit with "${key}" set to one of those exact values.`
}

interface TypeRule {
  accepts(value: unknown): boolean
  expected: string
  advice?(key: string): string
}

/** Models often send numbers as texts; those pass. */
const number: TypeRule = {
  accepts: (value) =>
    typeof value === 'string'
      ? value.trim() !== '' && Number.isFinite(Number(value))
      : Number.isFinite(value),
  expected: 'a finite number',
}

const TYPE_RULES: Record<string, TypeRule> = {
  string: {
    accepts: (value) => typeof value === 'string',
    expected: 'a JSON string',
    advice: (key) => ` Re-emit with "${key}": "…" — numbers, arrays and objects are not accepted.`,
  },
  integer: number,
  number,
  array: { accepts: Array.isArray, expected: 'a JSON array' },
  object: { accepts: (value) => jsonTypeOf(value) === 'object', expected: 'a JSON object' },
  boolean: { accepts: (value) => typeof value === 'boolean', expected: 'true or false' },
}

/** The answer to arguments that are no JSON object, not even after the repair. */
export function invalidArgsMessage(name: string, received: string): string {
  const snippet = received
    .replace(/\p{Cc}/gu, ' ')
    .trim()
    .slice(0, 200)
  return `Invalid JSON arguments for ${name}: expected a JSON object. Received: ${snippet || '(empty)'}. Fix: re-emit the tool call with strict JSON — double-quoted keys/strings, escaped newlines (\\n), no trailing commas and no comments.`
}
