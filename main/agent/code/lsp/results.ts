/*
 * Turns the untyped answers of language servers into bounded text. Each formatter first brings its
 * answer into a list or record, using small readers that replace an unfit value with an empty one,
 * and then passes the items to one shared function that limits and joins the lines. An empty
 * result becomes a sentence, so the model is told plainly that nothing was found. Positions go
 * through one conversion, which keeps the counting the same in all formats.
 */
import { isRecord } from '../../../../shared/base/isRecord.ts'
import { textIn } from '../../../../shared/base/text.ts'
import { logLine } from '../../../services/log/log.ts'
import { asNumber } from '../../toolkit/args.ts'
import { visible } from '../visible.ts'
import { localPath } from './client.ts'

/* What servers answer, as text for the model. A server may answer anything: what cannot be read counts as nothing. */

const MAX_LINES = 300
/**
 * In characters, for one line; it also limits the raw JSON of a hover.
 */
const MAX_LINE = 2000

export function formatLocations(answer: unknown): string {
  // A single place may come without a list around it.
  const places = isRecord(answer) ? [answer] : listIn(answer)
  return listed(places, (place) => placeLine(place, '(unknown)')) || 'No definition found.'
}

export const formatRefs = (answer: unknown): string =>
  listed(listIn(answer), (place) => placeLine(place, '?')) || 'No references found.'

export function formatHover(answer: unknown): string {
  const { contents } = recordIn(answer)
  // Contents may be a string, a record with a value, or a list that mixes both.
  const text = Array.isArray(contents) ? contents.map(textOf).join('\n') : textOf(contents)
  if (text) return listed(text.split('\n'), String)
  // Reached when no text was found: an answer in an unknown form is shown as JSON, such as
  // {"other":1}, instead of being lost.
  return answer ? visible(JSON.stringify(answer).slice(0, MAX_LINE)) : 'No hover information.'
}

const textOf = (part: unknown): string => (typeof part === 'string' ? part : textIn(fieldsOf(part).value))

const SEVERITIES = ['ERROR', 'WARN', 'INFO', 'HINT']

export function formatDiagnostics(diagnostics: readonly unknown[]): string {
  const lines = listed(diagnostics, (diagnostic) => {
    const { range, severity, message } = fieldsOf(diagnostic)
    const { line, column } = startOf(range)
    // Severities count from 1, so 2 reads index 1, WARN. A missing one is taken as 1, and one
    // without a word becomes INFO.
    return `${SEVERITIES[Number(severity ?? 1) - 1] ?? 'INFO'} ${line}:${column}  ${textIn(message)}`
  })
  return lines || 'No diagnostics — the file is clean according to the language server.'
}

/**
 * Edits may come in two forms, a record from URI to edits or a list of changes per document. Both
 * become pairs of URI and edits, and are added together if a server sends both. Entries without
 * edits, such as a moved file, drop out.
 */
export function formatRename(answer: unknown): string {
  const { changes, documentChanges } = recordIn(answer)
  const files = [
    ...Object.entries(fieldsOf(changes)),
    ...listIn(documentChanges).map((change) => {
      const { textDocument, edits } = fieldsOf(change)
      return [fieldsOf(textDocument).uri, edits]
    }),
  ]
  const edits = files.flatMap(([uri, list]) => listIn(list).map((edit) => ({ uri, ...fieldsOf(edit) })))
  if (edits.length === 0) return 'Rename produced no edits (symbol may not be renamable).'
  const lines = listed(edits, ({ uri, ...edit }: Record<string, unknown>) => {
    const { line, column } = startOf(edit.range)
    return `  ${fileOf(uri, '')} : ${line}:${column}  →  ${JSON.stringify(textIn(edit.newText))}`
  })
  // The count covers all edits, even when the lines below it stop at 300.
  return `Proposed ${edits.length} edit(s). Apply with multi_file_edit (approval-gated):\n${lines}`
}

export function formatCompletion(answer: unknown, limit: number): string {
  const items = isRecord(answer) ? listIn(answer.items) : listIn(answer)
  // Cut to the limit first, so the line about how many more there are does not count suggestions
  // beyond it.
  const lines = listed(items.slice(0, limit), (item) => {
    const { label, detail } = fieldsOf(item)
    return [textIn(label), textIn(detail)].filter(Boolean).join(' — ')
  })
  return lines || 'No completion suggestions.'
}

function placeLine(place: unknown, unknownFile: string): string {
  // Reads both forms of a place: a plain one has uri and range, a link has targetUri and its
  // target ranges. The selection range comes first because it marks the name itself, while
  // targetRange may span the whole declaration.
  const { uri, targetUri = uri, range, targetRange, targetSelectionRange } = fieldsOf(place)
  const { line, column } = startOf(targetSelectionRange ?? range ?? targetRange)
  return `${fileOf(targetUri, unknownFile)} : ${line} : ${column}`
}

/** Servers count from 0, people and models from 1. */
function startOf(range: unknown): { line: number; column: number } {
  // A missing or broken range ends as 1:1, since each step falls back to an empty record or to 0.
  const { line, character } = fieldsOf(fieldsOf(range).start)
  return { line: asNumber(line, 0) + 1, column: asNumber(character, 0) + 1 }
}

const fileOf = (uri: unknown, missing: string): string =>
  typeof uri === 'string' ? (localPath(uri) ?? uri) : missing

/** Only what is shown is worked out: a common name has thousands of places. */
function listed<Item>(items: readonly Item[], lineOf: (item: Item) => string): string {
  // The cut to 2000 comes after visible(), so it limits the text as it is shown.
  const lines = items.slice(0, MAX_LINES).map((item) => visible(lineOf(item)).slice(0, MAX_LINE))
  const more = items.length - lines.length
  return [...lines, ...(more > 0 ? [`… ${more} more`] : [])].join('\n')
}

function listIn(value: unknown): unknown[] {
  if (Array.isArray(value)) return value
  noteStrange(value)
  return []
}

/**
 * Like fieldsOf, but notes a wrong shape in the log. It is meant for whole answers; fieldsOf stays
 * silent about their parts.
 */
function recordIn(value: unknown): Record<string, unknown> {
  if (!isRecord(value)) noteStrange(value)
  return fieldsOf(value)
}

const fieldsOf = (value: unknown): Record<string, unknown> => (isRecord(value) ? value : {})

function noteStrange(value: unknown): void {
  // Null and undefined are ordinary ways to answer nothing, so they are not logged. Only the type
  // is written, not the content.
  if (value !== undefined && value !== null)
    logLine('warn', 'lsp', `a language server answered in another shape: ${typeof value}`)
}
