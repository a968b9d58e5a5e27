/**
 * The records of a CSV text, each cell a text. A quoted stretch may begin anywhere in a cell and goes on over line ends;
 * a blank line is a record of one empty cell.
 */
export function csvRecords(text: string, delimiter: string): string[][] {
  const separator = `\\u${delimiter.charCodeAt(0).toString(16).padStart(4, '0')}`
  const piece = new RegExp(`"+|\\r|\\n|${separator}|[^"\\r\\n${separator}]+`, 'g')
  let cells = ['']
  let isQuoted = false
  const rows = [cells]
  for (const [found] of text.matchAll(piece)) {
    if (found.startsWith('"')) {
      // The first one opens a stretch. Inside, two stand for one, and one that is left over ends it.
      const inside: number = found.length - (isQuoted ? 0 : 1)
      cells[cells.length - 1] += '"'.repeat(inside / 2)
      isQuoted = inside % 2 === 0
    } else if (isQuoted) cells[cells.length - 1] += found
    else if (found === '\n') {
      cells = ['']
      rows.push(cells)
    } else if (found === delimiter) cells.push('')
    else if (found !== '\r') cells[cells.length - 1] += found
  }
  if (isBlank(cells)) rows.pop()
  return rows
}

/** Whether a record is a line without anything on it. */
export const isBlank = (cells: readonly string[]): boolean => cells.length === 1 && cells[0] === ''
