import { logLine } from '../../../services/log/log.ts'
import { silentStopFallback } from '../../prompts/engineTexts.ts'
import { ProviderHttpError } from '../../providers/errors.ts'
import type { StreamResult } from '../../providers/types.ts'
import { type AssembledCalls, assembleCalls } from '../calls/assemble.ts'
import { isAborted, type Run } from '../run/run.ts'
import { tellFailure } from '../run/tellFailure.ts'
import type { Attempt } from './attempt.ts'
import { endLoop, type Loop, openLoop } from './loopState.ts'
import { modelTurn } from './modelTurn.ts'
import { deliverQueue, deliverSteers } from './queued.ts'
import { toolRound } from './toolRound.ts'
import type { LoopOptions, LoopResult } from './types.ts'

/**
 * Turn after turn: the model answers, its tool calls run, their results go back to it, until it answers without a call.
 * Throws only when the run is stopped while a model is asked.
 */
export async function agentLoop(run: Run, options: LoopOptions): Promise<LoopResult> {
  const loop = openLoop(options)
  for (let turn = 0; turn < options.maxTurns; turn++) {
    if (isAborted(run)) return endLoop(loop, { aborted: true })
    deliverQueue(run, loop)

    const attempt = await modelTurn(run, loop)
    if (!attempt.result) return endFailed(run, loop, attempt)

    const said = assembleCalls(attempt.calls, attempt.text, options.tools)
    reportTextCalls(run, said)
    if (!wantsTools(attempt.result, said)) return endAnswered(run, loop, attempt.result, said.text)

    const finished = await toolRound(run, loop, messageOf(attempt.result, said))
    if (!finished) return endLoop(loop, { aborted: true })
    deliverSteers(run, loop)
  }
  return endExhausted(run, loop)
}

/** Some gateways end a turn with calls as if it had none. The calls of a turn that broke off are never run. */
function wantsTools({ stopReason }: StreamResult, { calls, fromText }: AssembledCalls): boolean {
  return calls.length > 0 && (fromText || stopReason === 'tool_use' || stopReason === 'end_turn')
}

function messageOf({ thinking, thinkingSignature }: StreamResult, { text, calls }: AssembledCalls) {
  return {
    role: 'assistant' as const,
    ...(text && { text }),
    toolCalls: calls,
    ...(thinking && { thinking }),
    ...(thinkingSignature && { thinkingSignature }),
  }
}

function reportTextCalls({ sink }: Run, { fromText, dropped }: AssembledCalls) {
  if (fromText) sink.notice('sys', '\n[fallback protocol → executing tool call(s)]\n')
  if (dropped === 0) return
  logLine(
    'warn',
    'agent',
    `dropped ${dropped} unparseable \`\`\`varova-tool block(s) (unknown tool name or malformed JSON) — corrective marker injected`,
  )
  sink.notice(
    'sys',
    `\n[${dropped} tool-call block(s) could not be parsed — the model was told to re-emit them correctly]\n`,
  )
}

function endAnswered(run: Run, loop: Loop, { stopReason }: StreamResult, finalText: string): LoopResult {
  if (stopReason === 'refusal') {
    const refusal = 'The model refused to continue this turn (provider refusal).'
    tellFailure(run, new ProviderHttpError(0, 'refusal', refusal))
  }
  return endLoop(loop, { finalText, stopReason })
}

function endFailed(run: Run, loop: Loop, { text, error }: Attempt): LoopResult {
  const message = tellFailure(run, error)
  if (text) run.sink.notice('sys', `\n\n[stream interrupted — ${message}]`)
  return endLoop(loop, { finalText: text, stopReason: 'error' })
}

function endExhausted(run: Run, loop: Loop): LoopResult {
  const finalText = silentStopFallback('the step budget was exhausted')
  run.sink.notice('sys', `\n${finalText}\n`)
  return endLoop(loop, { finalText, maxedOut: true })
}
