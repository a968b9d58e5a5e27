import { isRecord } from '../../../../shared/base/isRecord.ts'
import { messageOf } from '../../../../shared/base/messageOf.ts'
import { csvRecords } from '../data/csvRecords.ts'

export type Cell = string | number | boolean | null
type Grid = { ok: true; rows: Cell[][] } | { ok: false; error: string }

const NUMBER = /^-?(?:0|[1-9]\d*)(?:\.\d+)?$/
/** What a sheet keeps of a number. A longer one is an account or an order, whose every digit counts. */
const MAX_DIGITS = 15

/** The text of a spreadsheet as its rows: a JSON list, or lines of cells between commas, semicolons or tabs. */
export function gridOf(text: string): Grid {
  // A first cell may well be empty: only whole lines are taken off.
  const content = text.replace(/^\uFEFF?(?:[^\S\n]*\n)*/, '').trimEnd()
  if (!content.trimStart().startsWith('['))
    return filled(csvRecords(content, delimiterIn(content)).map((row) => row.map(cellOf)))
  try {
    return filled(rowsOfList(JSON.parse(content)))
  } catch (error) {
    return { ok: false, error: `Invalid JSON content: ${messageOf(error)}` }
  }
}

const filled = (rows: Cell[][]): Grid =>
  rows.length > 0 ? { ok: true, rows } : { ok: false, error: 'No rows detected in content.' }

/** "007" and the like name something: as numbers they would lose digits. */
function cellOf(text: string): Cell {
  const trimmed = text.trim()
  const isNumber = NUMBER.test(trimmed) && trimmed.replace(/\D/g, '').length <= MAX_DIGITS
  return isNumber ? Number(trimmed) : text || null
}

/** Records become a table under the names of their fields, in the order in which these first come up. */
function rowsOfList(list: unknown[]): Cell[][] {
  if (!isRecord(list[0])) return list.map(rowOf)
  const names = [...new Set(list.filter(isRecord).flatMap((record) => Object.keys(record)))]
  const rows = list.map((entry) =>
    isRecord(entry)
      ? names.map((name) => (Object.hasOwn(entry, name) ? jsonCell(entry[name]) : null))
      : rowOf(entry),
  )
  return [names, ...rows]
}

const rowOf = (entry: unknown): Cell[] => (Array.isArray(entry) ? entry : [entry]).map(jsonCell)

function jsonCell(value: unknown): Cell {
  if (typeof value === 'number' || value === null) return value
  return cellOf(typeof value === 'string' ? value : JSON.stringify(value))
}

/** A tab wins wherever there is one. What stands between quotes is text and says nothing. */
function delimiterIn(content: string): string {
  const bare = content.replace(/"[^"]*"/g, '')
  if (bare.includes('\t')) return '\t'
  return bare.split(';').length > bare.split(',').length ? ';' : ','
}
