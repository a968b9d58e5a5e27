import type { ProviderMessage } from '../../providers/types.ts'
import { emitPrepared } from '../calls/emit.ts'
import { execPrepared } from '../calls/execute.ts'
import { type CallOutcome, type PreparedCall, prepareCall } from '../calls/prepare.ts'
import { isAborted, type Run } from '../run/run.ts'
import { type Loop, say } from './loopState.ts'

/**
 * Runs the calls of one turn and answers each, in their order. False when the run was stopped meanwhile: the calls that
 * had not begun stay without an answer.
 */
export async function toolRound(
  run: Run,
  loop: Loop,
  message: Extract<ProviderMessage, { role: 'assistant' }>,
): Promise<boolean> {
  const { options, calls: memory } = loop
  const calls = (message.toolCalls ?? []).map(prepareCall)
  const notes: string[] = []
  const answer = (call: PreparedCall, outcome: CallOutcome) => {
    const answered = emitPrepared(run, memory, call, outcome)
    say(loop, answered.result)
    notes.push(...answered.notes)
  }

  say(loop, message)
  if (runSideBySide(run, calls)) {
    const outcomes = calls.map((call) => execPrepared(run, options.ctx, memory, call))
    for (const [index, outcome] of (await Promise.all(outcomes)).entries()) {
      const call = calls[index]
      if (call) answer(call, outcome)
    }
  } else {
    for (const call of calls) {
      if (isAborted(run)) return false
      answer(call, await execPrepared(run, options.ctx, memory, call))
    }
  }
  for (const text of notes) say(loop, { role: 'user', text })
  return !isAborted(run)
}

/** These only read, or keep to themselves as `task` does: a turn that calls nothing else may run them side by side. */
const PARALLEL_SAFE_TOOLS: ReadonlySet<string> = new Set([
  'list_dir',
  'read_file',
  'read_image',
  'search_files',
  'glob_files',
  'process_list',
  'process_output',
  'sys_info',
  'network_info',
  'web_search',
  'search_web',
  'web_fetch',
  'task',
])

function runSideBySide({ tuning }: Run, calls: readonly PreparedCall[]): boolean {
  return (
    calls.length > 1 &&
    tuning.parallelToolCalls !== false &&
    calls.every((call) => !call.invalid && PARALLEL_SAFE_TOOLS.has(call.name))
  )
}
