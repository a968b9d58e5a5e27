/*
 * Turns a JSON text into an indented, minified or key-sorted one, or merely describes it when it
 * is valid. The platform's parser decides what counts as JSON; the scanner is asked after
 * something has thrown, to find the place to report. Long results are cut down to a preview before
 * they leave.
 */
import { formatBytes } from '../../../../../shared/base/formatBytes.ts'
import { jsonTypeOf } from '../../../toolkit/args.ts'
import { jsonFirstError } from './scanner.ts'

const JSON_FORMAT_OUTPUT_CAP = 24_000
const PREVIEW = 2000
const QUOTED = 200

export interface JsonQuestion {
  text: string
  action: 'pretty' | 'minify' | 'validate'
  indent: number
  isSorted: boolean
}

/** The text in another form, or what is wrong with it. */
export function formatJson({ text, action, indent, isSorted }: JsonQuestion): {
  ok: boolean
  output: string
} {
  try {
    const value: unknown = JSON.parse(text)
    if (action === 'validate')
      return {
        ok: true,
        output: `json_format: VALID JSON — top-level ${shapeOf(value)}, ${formatBytes(Buffer.byteLength(text))}.`,
      }
    const written = JSON.stringify(
      isSorted ? jsonSortDeep(value) : value,
      null,
      action === 'minify' ? 0 : indent,
    )
    return { ok: true, output: shown(written, action) }
  } catch (error) {
    // Also for a text that can be read but not written, since its lists are too deep in one another.
    const report = errorReport(text)
    if (report) return { ok: false, output: report }
    // Reached when the scanner finds no fault either: the text is fine, but its written form
    // passes the longest string the engine can hold, which is thrown as a RangeError.
    if (error instanceof RangeError)
      return { ok: false, output: 'json_format: the result is too long — use minify, or a smaller indent.' }
    throw error
  }
}

function shapeOf(value: unknown): string {
  const type = jsonTypeOf(value)
  // For example, [1,2] is told as array[2], and {"a":1,"a":2} as object{1}, since the parser keeps
  // one member for a repeated key.
  if (Array.isArray(value)) return `${type}[${value.length}]`
  return value !== null && typeof value === 'object' ? `${type}{${Object.keys(value).length}}` : type
}

function shown(written: string, action: string): string {
  if (written.length <= JSON_FORMAT_OUTPUT_CAP) return written
  return `json_format: ${action} OK — result is ${written.length} chars (over the ${JSON_FORMAT_OUTPUT_CAP} inline cap). First ${PREVIEW} chars:\n${written.slice(0, PREVIEW)}\n… save the full form with write_file.`
}

/** A copy whose objects have their keys in order. They have no prototype, since a key may be "__proto__". */
function jsonSortDeep(value: unknown): unknown {
  if (Array.isArray(value)) return value.map(jsonSortDeep)
  if (value === null || typeof value !== 'object') return value
  const sorted: Record<string, unknown> = Object.create(null)
  // Keys that look like array indexes still come first and in numeric order, whatever the order of
  // insertion: "10" sorts before "2" here, yet "2" is written first.
  for (const key of Object.keys(value).sort()) sorted[key] = jsonSortDeep(value[key as keyof typeof value])
  return sorted
}

function errorReport(text: string): string | null {
  const error = jsonFirstError(text)
  if (!error) return null
  const { line, column, path, hint } = error
  const source = text.split('\n', line)[line - 1] ?? ''
  return [
    `json_format: INVALID JSON — ${hint}`,
    `first error at line ${line}, column ${column} — approximate path: ${path}`,
    `> ${source.trim().slice(0, QUOTED)}`,
  ].join('\n')
}
