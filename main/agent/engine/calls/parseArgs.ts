import { isRecord } from '../../../../shared/base/isRecord.ts'
import { parseRecord } from '../../../../shared/base/parseRecord.ts'
import type { ToolArgs } from '../../toolkit/context.ts'

export interface ParsedArgs {
  parsed: ToolArgs
  /** The tool that a wrapper around the arguments names; empty without a wrapper. */
  envelopeName: string
}

/**
 * The arguments in a text that should be one JSON object but may have more around it: a wrapper that names the tool,
 * a second copy, a closing brace too many. Nothing when there are none.
 */
export function parseToolArgs(text: string): ParsedArgs | null {
  const trimmed = text.trim()
  const whole = parseRecord(trimmed)
  if (whole) return unwrapToolEnvelope(whole) ?? { parsed: whole, envelopeName: '' }

  const slices = extractTopLevelJsonObjects(trimmed)
  for (const slice of slices) {
    const wrapped = unwrapToolEnvelope(parseRecord(slice))
    if (wrapped) return wrapped
  }
  // A bare object counts at the start alone: further on it may be anything.
  const leading = trimmed.startsWith('{') ? parseRecord(slices[0] ?? '') : null
  return leading && { parsed: leading, envelopeName: '' }
}

/** Models write `{"tool", "args"}` as well as `{"name", "arguments"}`. */
function unwrapToolEnvelope(value: ToolArgs | null): ParsedArgs | null {
  if (!value) return null
  const envelopeName = typeof value.tool === 'string' ? value.tool : value.name
  const parsed = value.args ?? value.arguments
  return typeof envelopeName === 'string' && envelopeName !== '' && isRecord(parsed)
    ? { parsed, envelopeName }
    : null
}

/** Every balanced object that stands in no other one. Braces inside quotes do not count. */
function extractTopLevelJsonObjects(text: string): string[] {
  const found: string[] = []
  let depth = 0
  let start = 0
  let quoted = false
  for (let at = 0; at < text.length; at++) {
    const char = text[at]
    if (quoted) {
      if (char === '\\') at++
      else if (char === '"') quoted = false
    } else if (char === '"') {
      quoted = true
    } else if (char === '{') {
      if (depth === 0) start = at
      depth++
    } else if (char === '}' && depth > 0) {
      depth--
      if (depth === 0) found.push(text.slice(start, at + 1))
    }
  }
  return found
}
