import type { ProviderMessage } from '../../providers/types.ts'
import { isPastTimeCap } from '../loop/guards.ts'
import type { LoopResult } from '../loop/types.ts'
import type { Prepared } from '../run/prepare.ts'
import { runPass } from '../run/rounds.ts'
import { isAborted, type Run } from '../run/run.ts'

/** Finished work on its way to the user. Each check looks at the last pass, and a fix round puts a new one there. */
export interface Work {
  readonly run: Run
  readonly prepared: Prepared
  pass: LoopResult
  /** What the critic has said of the work; it goes into the proof package. */
  critic?: { findings: number; critical: number; summary: string }
}

const BROKEN_OFF: ReadonlySet<LoopResult['stopReason']> = new Set(['error', 'refusal', 'context_full'])

/** By the user, or by the provider: nobody is asked for more then, and there is nothing to judge. */
export const isStopped = ({ run, pass }: Work): boolean =>
  pass.aborted || BROKEN_OFF.has(pass.stopReason) || isAborted(run)

/** Whether the model may work on. Where time or money ran out, its honest last words stand. */
export function mayFix(work: Work): boolean {
  const { run, pass } = work
  return !isStopped(work) && !run.budget.refused && pass.stopReason !== 'time_cap' && !isPastTimeCap(run)
}

/** Tells the model what is wrong with its work, and lets it mend that in one more pass. */
export async function fixRound(work: Work, fault: string): Promise<void> {
  if (!mayFix(work)) return
  const { run, prepared, pass } = work
  const messages = [...pass.messages, ...answerOf(pass), { role: 'user' as const, text: fault }]
  // Notices don't end a reply: without a break its next words would stick to the last ones.
  if (pass.finalText.trim()) run.sink.emit({ type: 'text_delta', text: '\n\n' })
  try {
    const fixed = await runPass(run, { ...prepared, messages })
    work.pass = fixed.aborted ? { ...pass, aborted: true } : fixed
  } catch (failure) {
    if (!isAborted(run)) throw failure
    work.pass = { ...pass, aborted: true }
  }
}

/** A pass returns its last words beside its conversation. */
const answerOf = ({ finalText }: LoopResult): ProviderMessage[] =>
  finalText.trim() ? [{ role: 'assistant', text: finalText }] : []
