import { logLine } from '../../../services/log/log.ts'
import { REWRITE_CALL_MSG } from '../../prompts/engineTexts.ts'
import type { StreamResult } from '../../providers/types.ts'
import { type AssembledCalls, assembleCalls } from '../calls/assemble.ts'
import { pruneToolResults } from '../context/prune.ts'
import { isAborted, type Run } from '../run/run.ts'
import { bookPass } from '../run/usage.ts'
import { verifyEdits } from './autoVerify.ts'
import { checkTaskBudget } from './budget.ts'
import { fittingTurn } from './compaction.ts'
import { isUnfinished } from './finalAnswer.ts'
import { isOutOfTime, watchProgress, watchReads } from './guards.ts'
import { whileBeating } from './heartbeat.ts'
import { endLoop, type Loop, openLoop, say } from './loopState.ts'
import { endAnswered, endExhausted, endFailed, endOutOfTime, endUnpaid } from './passEnd.ts'
import { deliverQueue, deliverSteers } from './queued.ts'
import { silentRun } from './silentRun.ts'
import { toolRound } from './toolRound.ts'
import type { LoopOptions, LoopResult } from './types.ts'

/**
 * Turn after turn: the model answers, its tool calls run, their results go back to it, until it answers without a call.
 * Its cost is booked to the run, however it ends. Throws only when the run is stopped while a model is asked; a silent
 * pass then ends like any other.
 */
export async function agentLoop(run: Run, options: LoopOptions): Promise<LoopResult> {
  const { silent } = options
  const loop = openLoop(options)
  const own = silent ? silentRun(run, loop, silent) : run
  try {
    return await (silent ? whileBeating(run, takeTurns(own, loop)) : takeTurns(own, loop))
  } catch (failure) {
    if (silent && isAborted(own)) return endLoop(loop, { aborted: true })
    throw failure
  } finally {
    bookPass(run, loop.usage)
  }
}

async function takeTurns(run: Run, loop: Loop): Promise<LoopResult> {
  const { silent, tools, maxTurns } = loop.options
  while (loop.turn < maxTurns) {
    if (isAborted(run)) return endLoop(loop, { aborted: true })
    if (!silent && isOutOfTime(run, loop)) return endOutOfTime(loop)
    loop.turn++
    loop.chars -= pruneToolResults(run.params.sessionId, loop.messages)
    if (!silent) {
      deliverQueue(run, loop)
      watchProgress(run, loop)
    }

    const attempt = await fittingTurn(run, loop)
    if (!attempt.result) return endFailed(run, loop, attempt)

    const said = assembleCalls(attempt.calls, attempt.text, tools)
    const verdict = await checkTaskBudget(run, loop)
    if (verdict === 'last') return endUnpaid(loop, said.text)
    if (verdict === 'wrap up') continue

    reportTextCalls(run, said)
    if (asksAgain(loop, attempt.result, said)) continue
    watchReads(run, loop, said.calls)
    if (!wantsTools(attempt.result, said)) {
      if (isUnfinished(run, loop, attempt.result, said.text)) continue
      return endAnswered(run, loop, attempt.result, said.text)
    }

    const finished = await whileBeating(run, toolRound(run, loop, messageOf(attempt.result, said)))
    if (!finished) return endLoop(loop, { aborted: true })
    if (!silent) {
      deliverSteers(run, loop)
      await verifyEdits(run, loop, said.calls)
    }
  }
  return endExhausted(run, loop)
}

/** Some gateways end a turn with calls as if it had none. The calls of a turn that broke off are never run. */
function wantsTools({ stopReason }: StreamResult, { calls, fromText }: AssembledCalls): boolean {
  return calls.length > 0 && (fromText || stopReason === 'tool_use' || stopReason === 'end_turn')
}

const MAX_REPEATS = 2

/** Has the model write its calls anew, where none of them could be read. Without that it would wait for them forever. */
function asksAgain(
  loop: Loop,
  { stopReason }: StreamResult,
  { text, calls, dropped }: AssembledCalls,
): boolean {
  const isLost = calls.length === 0 && dropped > 0 && stopReason === 'end_turn'
  loop.repeats = isLost ? loop.repeats + 1 : 0
  if (!isLost || loop.repeats > MAX_REPEATS) return false
  say(loop, { role: 'assistant', text })
  say(loop, { role: 'user', text: REWRITE_CALL_MSG })
  return true
}

function messageOf({ kept }: StreamResult, { text, calls }: AssembledCalls) {
  return { role: 'assistant' as const, ...(text && { text }), toolCalls: calls, ...(kept && { kept }) }
}

function reportTextCalls({ sink, user }: Run, { fromText, dropped }: AssembledCalls) {
  if (fromText)
    sink.notice('sys', {
      en: '\n[fallback protocol → executing tool call(s)]\n',
      ar: 'كتب النموذج استدعاء الأداة نصاً، وسيُنفَّذ.',
    })
  if (dropped === 0) return
  logLine(
    'warn',
    'agent',
    `dropped ${dropped} unparseable \`\`\`varova-tool block(s) (unknown tool name or malformed JSON) — corrective marker injected`,
  )
  user.notice('sys', {
    en: `\n[${dropped} tool-call block(s) could not be parsed — the model was told to re-emit them correctly]\n`,
    ar: `استدعاءات أدوات تعذّرت قراءتها: ${dropped}. طُلب من النموذج إعادة كتابتها.`,
  })
}
