import type { TreeEntry } from '../../../shared/workspace/files.ts'
import { moved } from '../../lib/paths.ts'

// All rows of the tree are equally high, so its places are counted in rows, and what nobody sees is one empty block.

export interface TreeRow {
  entry: TreeEntry
  /** 0 for what lies directly in the project. */
  depth: number
  /** Its place from the top ... */
  at: number
  /** ... and that of the first row behind all that is open in it. */
  end: number
  /** What is in an open folder; null in all others. */
  inside: TreeRow[] | null
}

/** The rows of a folder. `fieldIn` is the one below which a field for a new name takes a row of its own. */
export function layOut(
  entries: readonly TreeEntry[],
  opened: ReadonlySet<string>,
  fieldIn: string | null = null,
  depth = 0,
  start = 0,
): TreeRow[] {
  let end = start
  return entries.map((entry) => {
    const at = end
    const first = at + (entry.path === fieldIn ? 2 : 1)
    const inside =
      entry.type === 'dir' && opened.has(entry.path)
        ? layOut(entry.children ?? [], opened, fieldIn, depth + 1, first)
        : null
    end = inside?.at(-1)?.end ?? first
    return { entry, depth, at, end, inside }
  })
}

/** The row of a path, when no folder above it is closed. */
export function rowAt(rows: readonly TreeRow[], path: string | null): TreeRow | undefined {
  const row = rows.find(({ entry }) => path !== null && moved(path, entry.path, '') !== undefined)
  return row && (row.entry.path === path ? row : rowAt(row.inside ?? [], path))
}

/** From the first row to the one behind the last. */
export type Span = readonly [from: number, to: number]

export interface Gap {
  at: number
  /** So many rows are left out. */
  gap: number
}

/** What of these rows is drawn: those of which something is seen, and the gaps between them. */
export function windowed(rows: readonly TreeRow[], seen: readonly Span[]): (TreeRow | Gap)[] {
  const pieces: (TreeRow | Gap)[] = []
  let drawn = rows[0]?.at ?? 0
  const skipTo = (at: number) => at > drawn && pieces.push({ at: drawn, gap: at - drawn })
  for (const row of rows) {
    if (!seen.some(([from, to]) => row.at < to && row.end > from)) continue
    skipTo(row.at)
    pieces.push(row)
    drawn = row.end
  }
  skipTo(rows.at(-1)?.end ?? 0)
  return pieces
}
