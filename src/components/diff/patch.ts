import type { DiffStats } from './lineStats.ts'

export interface PatchLine {
  kind: 'hunk' | 'add' | 'del' | 'context'
  oldNo?: number
  newNo?: number
  text: string
}

export interface PatchHunk {
  /** The first one is the header. */
  lines: PatchLine[]
  /** How many lines it adds and removes. */
  changed: number
}

export interface Patch {
  /** What stands in front of the first hunk. */
  meta: string[]
  hunks: PatchHunk[]
}

const isAdded = (line: string) => line.startsWith('+') && !line.startsWith('+++')
const isRemoved = (line: string) => line.startsWith('-') && !line.startsWith('---')

export function countPatchLines(patch: string): DiffStats {
  const lines = patch.split('\n')
  return { added: lines.filter(isAdded).length, removed: lines.filter(isRemoved).length }
}

export function parsePatch(patch: string): Patch {
  const meta: string[] = []
  const hunks: PatchHunk[] = []
  let [oldNo, newNo] = [1, 1]
  for (const line of patch.replace(/\n$/, '').split('\n')) {
    const hunk = hunks.at(-1)
    if (line.startsWith('@@')) {
      const [, oldStart = 1, newStart = 1] = line.match(/^@@ -(\d+)(?:,\d+)? \+(\d+)(?:,\d+)? @@/) ?? []
      ;[oldNo, newNo] = [Number(oldStart), Number(newStart)]
      hunks.push({ lines: [{ kind: 'hunk', text: line }], changed: 0 })
    } else if (!hunk) {
      meta.push(line)
    } else if (isAdded(line)) {
      hunk.lines.push({ kind: 'add', newNo: newNo++, text: line.slice(1) })
      hunk.changed += 1
    } else if (isRemoved(line)) {
      hunk.lines.push({ kind: 'del', oldNo: oldNo++, text: line.slice(1) })
      hunk.changed += 1
    } else {
      hunk.lines.push({ kind: 'context', oldNo: oldNo++, newNo: newNo++, text: line.replace(/^ /, '') })
    }
  }
  return { meta, hunks }
}

/** The three that change most, the largest first. None in a patch that is quickly read as a whole. */
export const largestHunks = (hunks: readonly PatchHunk[]): PatchHunk[] =>
  hunks.length < 3 ? [] : hunks.toSorted((a, b) => b.changed - a.changed).slice(0, 3)
