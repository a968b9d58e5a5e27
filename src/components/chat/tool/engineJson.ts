/*
 * Tells a reply that is nothing but a small JSON object of known keys from ordinary text, for
 * which it returns null.
 */
import { parseRecord } from '../../../../shared/base/parseRecord.ts'

const ENGINE_KEYS = new Set(
  (
    'summary claims unsupported findings critical honest detail verdict files commands rounds verifyFailed ' +
    'durationMs goal compliant reason id file markdown scanned high why origin sources'
  ).split(' '),
)

/** A small record of the engine that arrived as a reply's text. */
export function parseEngineJson(text: string): Record<string, unknown> | null {
  const trimmed = text.trim()
  const value = trimmed.startsWith('{') ? parseRecord(trimmed) : null
  const keys = Object.keys(value ?? {})
  // `{}` fails for want of a key, and one key outside the set is enough to keep the whole text an
  // ordinary reply.
  const isMeta = keys.length >= 1 && keys.length <= 8 && keys.every((key) => ENGINE_KEYS.has(key))
  return isMeta ? value : null
}
