import { isRecord } from '../../../../shared/base/isRecord.ts'
import { changedJson } from './exactJson.ts'

/** What the tools look at; the pictures and tables that cells have put out stay where they are. */
export interface Notebook {
  nbformat: string
  language: string
  kernel: string
  cells: { type: string; source: string; count: number | null; outputs: number }[]
}

export type CellChange =
  | { source: string }
  /** What came of running this source. Without a count, it is one more than before. */
  | { ran: string; outputs: unknown[]; count?: number | null }

export function readNotebook(text: string): Notebook {
  const document: unknown = JSON.parse(text)
  const cells = cellsOf(document)
  const { nbformat, metadata } = document as Record<string, unknown>
  const spec = isRecord(metadata) && isRecord(metadata.kernelspec) ? metadata.kernelspec : {}
  return {
    nbformat: String(nbformat ?? '?'),
    language: String(spec.language || 'python'),
    kernel: String(spec.name || 'python3'),
    cells: cells.map((cell) => ({
      type: String(cell.cell_type ?? '?'),
      source: sourceOf(cell),
      count: typeof cell.execution_count === 'number' ? cell.execution_count : null,
      outputs: Array.isArray(cell.outputs) ? cell.outputs.length : 0,
    })),
  }
}

/** The notebook's text with another cell; null when that cell is no longer the one that ran. */
export function changeCell(text: string, index: number, change: CellChange): string | null {
  const [changed, isDone] = changedJson(text, 1, (document) => {
    const cell = cellsOf(document)[index]
    if (!cell) return false
    if ('source' in change) {
      cell.source = setSource(change.source)
      return true
    }
    if (sourceOf(cell) !== change.ran) return false
    const before = typeof cell.execution_count === 'number' ? cell.execution_count : 0
    cell.outputs = change.outputs
    cell.execution_count = change.count === undefined ? before + 1 : change.count
    return true
  })
  return isDone ? `${changed}\n` : null
}

function cellsOf(document: unknown): Record<string, unknown>[] {
  const cells = isRecord(document) ? document.cells : undefined
  if (!Array.isArray(cells) || !cells.every(isRecord))
    throw new Error('not a valid .ipynb (missing cells array)')
  return cells
}

const sourceOf = ({ source }: Record<string, unknown>): string =>
  Array.isArray(source) ? source.join('') : String(source ?? '')

/** Line by line, as notebooks hold it. */
const setSource = (text: string): string[] =>
  text.split('\n').map((line, at, lines) => (at < lines.length - 1 ? `${line}\n` : line))
