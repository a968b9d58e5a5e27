import { runWorker } from '../../worker.ts'
import matchWorker from './matchWorker.js?raw'

export interface MatchRules {
  expression: RegExp
  maxHits: number
  maxPerFile?: number
  /** Characters of a line that are tested. */
  maxTested?: number
  /** Characters kept of a line. */
  maxChars: number
}

/** What a thread is given. */
export interface MatchTask extends Required<MatchRules> {
  root: string
  files: readonly string[]
  maxFileBytes: number
  maxFileMs: number
  maxGivenUp: number
}

interface Report {
  hits: Hit[]
  /** Texts that are too large to be searched. */
  large: string[]
  /** A file was given up: the expression takes too long in it. */
  isSkipped: boolean
}

export interface Matches extends Pick<Report, 'hits' | 'large'> {
  /** Whether there was time for all files. */
  isComplete: boolean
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
/** An expression that tries for longer in one file must not cost the hits in all others. */
const MAX_FILE_MS = 500
/** An expression that is too much for so many files is too much for the others. */
const MAX_GIVEN_UP = 4
const MAX_THREADS = 3
/** Starting a thread takes as long as reading so many files. */
const FILES_A_THREAD = 2000

/** The lines that match, in the order of the files. */
export async function matchFiles(
  root: string,
  files: readonly string[],
  rules: MatchRules,
  signal: AbortSignal,
): Promise<Matches> {
  const size = Math.max(FILES_A_THREAD, Math.ceil(files.length / MAX_THREADS))
  const shares = await Promise.all(
    Array.from({ length: Math.ceil(files.length / size) }, async (_, index) => {
      const reports: Report[] = []
      const task: MatchTask = {
        maxPerFile: rules.maxHits,
        maxTested: Number.POSITIVE_INFINITY,
        ...rules,
        root,
        files: files.slice(index * size, (index + 1) * size),
        maxFileBytes: MAX_FILE_BYTES,
        maxFileMs: MAX_FILE_MS,
        maxGivenUp: MAX_GIVEN_UP,
      }
      const end = await runWorker<Report>(matchWorker, {
        data: task,
        timeoutMs: SEARCH_MS,
        signal,
        onMessage: (report) => reports.push(report),
      })
      return {
        hits: reports.flatMap(({ hits }) => hits),
        large: reports.flatMap(({ large }) => large),
        isComplete: end === 'done' && !reports.some(({ isSkipped }) => isSkipped),
      }
    }),
  )
  return {
    hits: shares.flatMap(({ hits }) => hits).slice(0, rules.maxHits),
    large: shares.flatMap(({ large }) => large),
    isComplete: shares.every(({ isComplete }) => isComplete),
  }
}
