import { isAbsolute, relative } from 'node:path'
import { git } from '../../../services/git/run.ts'

/** The first and the last line, from 1. */
export type Span = readonly [start: number, end: number]

/** Where nothing is known, every line counts as changed. */
export const lineInSpans = (lineNo: number, spans: readonly Span[] | undefined): boolean =>
  !spans?.length || spans.some(([start, end]) => start <= lineNo && lineNo <= end)

const TIMEOUT_MS = 10_000

/** The lines of a file that git has not seen yet. Empty where it can't tell. */
export async function deriveSpansFromGit(workspace: string, file: string): Promise<Span[]> {
  const path = isAbsolute(file) ? relative(workspace, file) : file
  const args = ['--literal-pathspecs', 'diff', '--no-ext-diff', '--no-color', '-U0', '--', path]
  const { code, stdout } = await git(workspace, args, { timeoutMs: TIMEOUT_MS })
  return code === 0 ? parseDiffSpans(stdout) : []
}

const MAX_LINES = 200
const HUNK = /^@@\s*-\d+(?:,\d+)?\s*\+(\d+)(?:,(\d+))?\s*@/

/** What the hunks of a diff without context have brought. */
export function parseDiffSpans(diff: string, maxLines = MAX_LINES): Span[] {
  return diff.split('\n').flatMap((line): Span[] => {
    const [hunk, from, lines] = HUNK.exec(line) ?? []
    const start = Number(from) || 1
    const count = Number(lines ?? 1)
    return hunk && count > 0 ? [[start, start + Math.min(count, maxLines) - 1]] : []
  })
}
