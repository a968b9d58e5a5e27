import { runWorker } from '../../worker.ts'
import matchWorker from './matchWorker.js?raw'

export interface MatchRules {
  expression: RegExp
  maxHits: number
  maxPerFile: number
  /** Characters kept of a line. */
  maxChars: number
}

export interface MatchTask extends MatchRules {
  root: string
  files: readonly string[]
  maxFileBytes: number
}

export interface Hit {
  /** From the root. */
  file: string
  /** From 1. */
  line: number
  /** Without the blanks at both ends. */
  text: string
}

/** How long a search may take, whatever its pattern does. */
export const SEARCH_MS = 30_000

const MAX_FILE_BYTES = 2 * 1024 * 1024
const MAX_THREADS = 3
/** Starting a thread takes as long as reading so many files. */
const FILES_A_THREAD = 2000

/** The lines that match, in the order of the files. Some may be missing when the search was stopped. */
export async function matchFiles(
  root: string,
  files: readonly string[],
  rules: MatchRules,
  signal: AbortSignal,
): Promise<{ hits: Hit[]; stopped: boolean }> {
  const size = Math.max(FILES_A_THREAD, Math.ceil(files.length / MAX_THREADS))
  const shares = await Promise.all(
    Array.from({ length: Math.ceil(files.length / size) }, async (_, index) => {
      const hits: Hit[] = []
      const task: MatchTask = {
        ...rules,
        root,
        files: files.slice(index * size, (index + 1) * size),
        maxFileBytes: MAX_FILE_BYTES,
      }
      const end = await runWorker<Hit[]>(matchWorker, {
        data: task,
        timeoutMs: SEARCH_MS,
        signal,
        onMessage: (found) => hits.push(...found),
      })
      return { hits, stopped: end === 'stopped' }
    }),
  )
  return {
    hits: shares.flatMap(({ hits }) => hits).slice(0, rules.maxHits),
    stopped: shares.some(({ stopped }) => stopped),
  }
}
