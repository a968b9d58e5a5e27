/*
 * Tries a caller's pattern on a text in a worker, since a match that backtracks without end would
 * block the thread it runs in. The checks here are cheap ones; whether the pattern compiles is
 * found out in the worker, which posts either the lines or the engine's error. When no reply has
 * arrived, the signal tells a cancelled call from one that ran out of time.
 */
import { runWorker } from '../../../../services/worker.ts'
import { asString } from '../../../toolkit/args.ts'
import { fail, ok, type ToolExecutor } from '../../../toolkit/context.ts'
import regexWorker from './regexWorker.js?raw'

export interface RegexTask {
  pattern: string
  flags: string
  input: string
  /** Of the matches that are listed. */
  limit: number
}

/** A line for each match, or what the engine says against the pattern. */
export type RegexReply = { lines: string[] } | { error: string }

const REGEX_MATCH_CAP = 100
/** A pattern may try for hours on forty letters. */
const MATCH_MS = 2000

export const regexTest: ToolExecutor = async (args, { signal }) => {
  const pattern = asString(args.pattern)
  if (pattern === '') return fail('Missing required parameters: pattern, input')
  const flags = asString(args.flags).trim() || 'g'
  // Only the letters are checked: "gg" or "uv" gets past this and comes back as the engine's own
  // error.
  if (/[^dgimsuvy]/.test(flags))
    return fail(`Invalid flags "${flags.slice(0, 20)}" — valid: d g i m s u v y.`)

  const replies: RegexReply[] = []
  const task: RegexTask = { pattern, flags, input: asString(args.input), limit: REGEX_MATCH_CAP }
  await runWorker<RegexReply>(regexWorker, {
    data: task,
    timeoutMs: MATCH_MS,
    signal,
    onMessage: (reply) => replies.push(reply),
  })
  const [reply] = replies
  if (!reply)
    return fail(
      signal.aborted
        ? 'regex_test: stopped.'
        : `regex_test: stopped after ${MATCH_MS / 1000} s — the pattern backtracks too much.`,
    )
  if ('error' in reply) return fail(`Invalid regex: ${reply.error}`)
  const { lines } = reply
  const header = `pattern /${pattern}/${flags}`
  if (lines.length === 0) return ok(`regex_test: NO MATCH\n${header}`)
  const cap = lines.length === REGEX_MATCH_CAP ? ` [capped at ${REGEX_MATCH_CAP}]` : ''
  return ok([`regex_test: ${lines.length} match(es)${cap} — ${header}`, ...lines].join('\n'))
}
