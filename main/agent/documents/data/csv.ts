import { csvRecords, isBlank } from './csvRecords.ts'

/* One dialect for reading and writing. */

/** One character; models also send "\t" in two, or the word "tab". */
const csvDelimiterOf = (wanted: unknown): string =>
  typeof wanted === 'string' && wanted.length === 1 ? wanted : ','

/** The records of a text, each cell as it stands there. Blank lines are none. */
export const parseCsvText = (text: string, delimiter: unknown): string[][] =>
  csvRecords(text, csvDelimiterOf(delimiter)).filter((cells) => !isBlank(cells))

export function csvSerialize(rows: readonly unknown[], delimiter: unknown): string {
  const separator = csvDelimiterOf(delimiter)
  const cellOf = (value: unknown) => {
    const text = textOfCell(value)
    return /["\r\n]/.test(text) || text.includes(separator) ? `"${text.replaceAll('"', '""')}"` : text
  }
  return rows.map((row) => `${[row].flat().map(cellOf).join(separator)}\n`).join('')
}

function textOfCell(value: unknown): string {
  if (value === null || value === undefined) return ''
  return typeof value === 'object' ? JSON.stringify(value) : String(value)
}

/** A spreadsheet program takes such a text for a formula, and runs it. A signed number or a telephone number is none. */
const FORMULA = /^(?:[=@\t\r]|[+-](?![\d\s.,()-]*$))/

/** How many cells a spreadsheet program would run. */
export const countFormulas = (rows: readonly unknown[]): number =>
  rows.flat().filter((cell) => typeof cell === 'string' && FORMULA.test(cell)).length

export interface CsvQuestion {
  name: string
  text: string
  delimiter: unknown
  hasHeader: boolean
  /** Of the rows that are shown. */
  limit: number
}

const CSV_ROW_OUTPUT_CAP = 12_000

/** What a model reads of a CSV file. */
export function csvReport({ name, text, delimiter, hasHeader, limit }: CsvQuestion): string {
  const records = parseCsvText(text, delimiter)
  const header = hasHeader ? records[0] : undefined
  const rows = header ? records.slice(1) : records
  if (rows.length === 0) return `csv_read: ${name} — 0 data rows (file empty or header-only).`

  const columns = records.reduce((most, { length }) => Math.max(most, length), 0)
  const shown = rows.slice(0, limit).map((row) => (header ? underNames(header, row) : row))
  const notes = [
    header && ' (header row applied)',
    shown.length < rows.length && ` [showing first ${shown.length}]`,
  ]
  const head = `csv_read: ${name} — ${rows.length} data rows × ${columns} cols${notes.filter(Boolean).join('')}`
  const json = JSON.stringify(shown)
  if (json.length <= CSV_ROW_OUTPUT_CAP) return `${head}\n${json}`
  const kept = Math.max(1, Math.floor((shown.length * CSV_ROW_OUTPUT_CAP) / json.length))
  return `${head}\n${JSON.stringify(shown.slice(0, kept))}\n… [JSON output capped at ${CSV_ROW_OUTPUT_CAP} chars — re-run with a smaller limit]`
}

/** Without a prototype, since a column may be called "__proto__". */
function underNames(header: readonly string[], row: readonly string[]): Record<string, string> {
  const record: Record<string, string> = Object.create(null)
  for (const [at, name] of header.entries()) record[name || `col${at}`] = row[at] ?? ''
  return record
}
