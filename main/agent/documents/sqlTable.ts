/** A value by its column, in the order of the columns. Of two columns with one name the later one counts. */
export type SqlRow = ReadonlyMap<string, unknown>

const SQLITE_COL_CAP = 16
const SQLITE_CELL_CAP = 120

export const sqlRows = (columns: readonly string[], rows: readonly (readonly unknown[])[]): SqlRow[] =>
  rows.map((row) => new Map(columns.map((column, at) => [column, row[at]])))

/** What a query has found, as a table for the model. */
export function formatSqlRows(
  rows: readonly SqlRow[],
  truncated: boolean,
  engine: string,
  ms: number,
  database = 'sqlite',
): string {
  const [first] = rows
  if (!first) return `OK (${engine}, ${ms}ms): 0 rows.`
  const columns = [...first.keys()].slice(0, SQLITE_COL_CAP)
  const cells = rows.map((row) => columns.map((column) => cellOf(row.get(column))))
  const names = columns.map((column) => column.slice(0, SQLITE_CELL_CAP))
  const widths = names.map((name, at) => Math.max(name.length, ...cells.map((row) => row[at]?.length ?? 0)))
  const line = (texts: readonly string[]) =>
    `| ${texts.map((text, at) => text.padEnd(widths[at] ?? 0)).join(' | ')} |`
  return [
    `${database} (${engine}, ${ms}ms): ${rows.length} row(s)${truncated ? ' [truncated — raise limit or narrow the query]' : ''}`,
    line(names),
    line(widths.map((width) => '-'.repeat(width))),
    ...cells.map(line),
  ].join('\n')
}

function cellOf(value: unknown): string {
  const text = value === null ? 'NULL' : String(value)
  return text.length > SQLITE_CELL_CAP ? `${text.slice(0, SQLITE_CELL_CAP - 1)}…` : text
}
