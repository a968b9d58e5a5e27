import { type Pen, WIDTH } from './pen.ts'

const SIZE = 9.5
const LINE = SIZE * 1.5
const PAD = { x: 6, y: 5 }
const BORDER = '#c9c2b2'
const HEAD = '#f0ede4'
const EVEN = '#faf8f2'

/** A row of more lines begins wherever there is room for this many. */
const MAX_WHOLE = 24

/** Enough to know how wide the columns want to be. */
const SAMPLE = 200

/** A table over the full width. Its first row is the head, which stands again on top of each page. */
export function drawTable(pen: Pen, rows: readonly string[][]): void {
  const [head, ...body] = rows
  if (!head) return
  const columns = columnsOf(pen, rows)
  pen.y -= 4
  // Not the head alone.
  pen.need(2 * (LINE + 2 * PAD.y))
  drawRow(pen, columns, head, HEAD)
  for (const [index, row] of body.entries())
    drawRow(pen, columns, row, index % 2 === 1 ? EVEN : null, () => drawRow(pen, columns, head, HEAD))
  pen.y += SIZE + 8
}

interface Column {
  x: number
  width: number
}

/** Wide texts get more room, but not all of it. */
function columnsOf(pen: Pen, rows: readonly string[][]): Column[] {
  const count = rows.reduce((most, row) => Math.max(most, row.length), 0)
  const wishes = Array.from({ length: count }, (_, column) =>
    Math.min(
      WIDTH / 2,
      Math.max(24, ...rows.slice(0, SAMPLE).map((row) => pen.widest(row[column] ?? '', SIZE, 'bold'))) +
        2 * PAD.x,
    ),
  )
  const factor = WIDTH / wishes.reduce((sum, wish) => sum + wish, 0)
  let x = 0
  return wishes.map((wish) => {
    const width = wish * factor
    const left = pen.direction === 'rtl' ? WIDTH - x - width : x
    x += width
    return { x: left, width }
  })
}

/** The pen stands at the top of the row. A row that is higher than a page goes on upon the next. */
function drawRow(pen: Pen, columns: Column[], row: string[], fill: string | null, onNewPage?: () => void) {
  const weight = fill === HEAD ? 'bold' : 'regular'
  let cells = columns.map(({ width }, column) => pen.wrap(row[column] ?? '', SIZE, weight, width - 2 * PAD.x))
  do {
    const lines = Math.max(...cells.map((cell) => cell.length))
    if (pen.need(Math.min(lines, MAX_WHOLE) * LINE + 2 * PAD.y)) onNewPage?.()
    const fitting = Math.max(1, Math.min(lines, Math.floor((pen.room - 2 * PAD.y) / LINE)))
    const height = fitting * LINE + 2 * PAD.y
    const top = pen.y
    for (const [column, { x, width }] of columns.entries()) {
      if (fill) pen.fill(fill, x, top, width, height)
      pen.frame(BORDER, x, top, width, height)
      for (const [index, line] of (cells[column] ?? []).slice(0, fitting).entries()) {
        pen.y = top + PAD.y + SIZE * 1.05 + index * LINE
        const place = { from: x + PAD.x, to: x + width - PAD.x }
        pen.draw(line, { size: SIZE, weight, ...place, ...pen.readingOf(row[column] ?? '') })
      }
    }
    pen.y = top + height
    cells = cells.map((cell) => cell.slice(fitting))
  } while (cells.some((cell) => cell.length > 0))
}
