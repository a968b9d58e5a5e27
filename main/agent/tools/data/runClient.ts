import { runProgram } from '../../../services/shell/runProgram.ts'
import type { ToolContext } from '../../toolkit/context.ts'
import type { Call, Database } from './sqlClients.ts'

const TIMEOUT_MS = 60_000
const MAX_OUTPUT = 1_000_000

export type ClientRun =
  /** `isCut` when there was more than anybody would read, and the client was stopped. */
  { ok: true; output: string; isCut: boolean } | { ok: false; error: string }

/** Runs a client, with the user's own settings for it. */
export async function runClient(
  { client, args, env }: Database,
  call: Call,
  { workspace, signal }: ToolContext,
  { stopWhenFull = false } = {},
): Promise<ClientRun> {
  const full = new AbortController()
  let length = 0
  const run = await runProgram(client.program, [...args, ...call.args], {
    cwd: workspace,
    env: { ...process.env, ...env },
    timeoutMs: TIMEOUT_MS,
    signal: AbortSignal.any([signal, full.signal]),
    maxOutput: MAX_OUTPUT,
    ...(call.input !== undefined && { input: call.input }),
    onLine(line) {
      length += line.length + 1
      if (stopWhenFull && length > MAX_OUTPUT) full.abort()
    },
  })
  if (full.signal.aborted && !signal.aborted) return { ok: true, output: run.stdout, isCut: true }
  if (run.ended === 'timeout') return { ok: false, error: `stopped after ${TIMEOUT_MS / 1000} s` }
  if (run.code !== 0) {
    const errors = run.stderr.trim() || `exit code ${run.code}`
    return { ok: false, error: client.explain?.(errors) ?? errors.slice(-1500) }
  }
  if (run.truncated) return { ok: true, output: run.stdout, isCut: true }
  const end = call.end ? `${call.end}\n${call.end}\n` : ''
  if (!run.stdout.endsWith(end)) return { ok: false, error: 'the text ends inside a quote or a comment' }
  return { ok: true, output: run.stdout.slice(0, run.stdout.length - end.length), isCut: false }
}
