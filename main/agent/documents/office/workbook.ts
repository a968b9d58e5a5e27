/*
 * Writes sheets of cells as the bytes of an Excel file. sheetNames first makes the names legal and
 * distinct; then sheetOf checks the size of each sheet, prepares its cells, and derives head row,
 * column widths and reading side from what the sheet holds. A sheet too large for Excel throws
 * before anything is written, so the caller gets all sheets or none.
 */
import writeExcelFile, { type Sheet } from 'write-excel-file/node'
import { documentDirection, xmlSafe } from '../text.ts'
import type { Cell } from './grid.ts'

export interface SheetInput {
  name: string
  rows: Cell[][]
}

/** What Excel opens. */
const MAX_ROWS = 1_048_576
const MAX_COLUMNS = 16_384
const MAX_CELL = 32_767
const MAX_NAME = 31

/** So much of a sheet tells how wide its columns are, and from which side it is read. */
const LOOKED_AT = 200
const HEAD = {
  fontWeight: 'bold',
  backgroundColor: '#E8EDF3',
  bottomBorderStyle: 'thin',
  bottomBorderColor: '#9AA8B8',
} as const

export async function workbook({ sheets }: { sheets: SheetInput[] }): Promise<Uint8Array> {
  const names = sheetNames(sheets.map(({ name }) => name))
  const made = sheets.map(({ rows }, at) => sheetOf(names[at] ?? '', rows))
  return await writeExcelFile(made, { fontFamily: 'Calibri', fontSize: 11 }).toBuffer()
}

function sheetOf(name: string, rows: Cell[][]): Sheet<never> {
  const width = rows.reduce((most, row) => Math.max(most, row.length), 0)
  if (rows.length > MAX_ROWS || width > MAX_COLUMNS)
    throw new Error(
      `the sheet "${name}" is too large (${rows.length} rows, ${width} columns; Excel opens ${MAX_ROWS} and ${MAX_COLUMNS}) — split it.`,
    )
  const data = rows.map((row) => row.map(written))
  // Widths and direction rest on these rows alone: a longer cell further down doesn't widen its
  // column.
  const seen = data.slice(0, LOOKED_AT)
  const text = [name, ...seen.flat().filter((cell) => typeof cell === 'string')].join(' ')
  const [first = [], ...others] = data
  const hasHead = others.length > 0 && isHead(first)
  // The head is filled up to the widest row, so that its colour and border also run over columns
  // without a name.
  return {
    sheet: name,
    data: hasHead ? [Array.from({ length: width }, (_, at) => headCell(first[at])), ...others] : data,
    columns: Array.from({ length: width }, (_, at) => ({ width: columnWidth(seen.map((row) => row[at])) })),
    rightToLeft: documentDirection(text) === 'rtl',
    ...(hasHead && { stickyRowsCount: 1 }),
  }
}

function written(cell: Cell): Cell {
  if (typeof cell === 'string') return xmlSafe(cell.slice(0, MAX_CELL))
  // JSON can say 1e999.
  return typeof cell === 'number' && !Number.isFinite(cell) ? String(cell) : cell
}

/** A first row of names stays in view over the rows that it names. */
const isHead = (row: Cell[]): boolean =>
  row.some((cell) => cell) && row.every((cell) => cell === null || typeof cell === 'string')

const headCell = (cell: Cell | undefined) => ({ ...HEAD, ...(typeof cell === 'string' && { value: cell }) })

/**
 * The longest line plus 2, held between 8 and 60: "Total" gives 8, a line of 20 gives 22, one of
 * 100 gives 60.
 */
function columnWidth(cells: (Cell | undefined)[]): number {
  const lines = cells.flatMap((cell) => String(cell ?? '').split('\n'))
  return lines.reduce((width, line) => Math.min(60, Math.max(width, line.length + 2)), 8)
}

/** Names as Excel takes them, and no two alike. */
export function sheetNames(wanted: readonly string[]): string[] {
  const taken = new Set<string>()
  return wanted.map((raw) => {
    const name = xmlSafe(raw)
      .replace(/[[\]/\\:*?\s]/g, ' ')
      .replace(/^[' ]+/, '')
    // Names are compared in lower case, since Excel tells no case apart: Plan and plan become Plan
    // and "plan 2".
    for (let count = 1; ; count += 1) {
      const mark = count === 1 ? '' : ` ${count}`
      // The mark counts within the 31: a repeated name of that length keeps 29 characters before "
      // 2".
      const start = xmlSafe((name || 'Sheet').slice(0, MAX_NAME - mark.length))
      // Cutting can bare a blank or quote at the end, so this trim has to follow it.
      const unique = start.replace(/[' ]+$/, '') + mark
      if (taken.has(unique.toLowerCase())) continue
      taken.add(unique.toLowerCase())
      return unique
    }
  })
}
