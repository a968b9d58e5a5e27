import { isRecord } from '../../../../shared/base/isRecord.ts'

/** The object that a text holds; nothing for any other text. */
export function parseJsonObject(text: string): Record<string, unknown> | undefined {
  try {
    const value: unknown = JSON.parse(text)
    return isRecord(value) ? value : undefined
  } catch {
    return undefined
  }
}

const ENGINE_KEYS = new Set(
  (
    'summary claims unsupported findings critical honest detail verdict files commands rounds verifyFailed ' +
    'durationMs goal compliant reason id file markdown scanned high why origin sources'
  ).split(' '),
)

/** A small record of the engine that arrived as a reply's text. */
export function parseEngineJson(text: string): Record<string, unknown> | undefined {
  const trimmed = text.trim()
  const value = trimmed.startsWith('{') ? parseJsonObject(trimmed) : undefined
  const keys = Object.keys(value ?? {})
  const isMeta = keys.length >= 1 && keys.length <= 8 && keys.every((key) => ENGINE_KEYS.has(key))
  return isMeta ? value : undefined
}
