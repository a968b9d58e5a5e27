/*
 * Puts an agent's claim that the session goal is met before another model. Each look needs a goal
 * and the goal marker in the final message; `askVerifier` then runs a small silent agent loop over
 * the recorded evidence. `missingIn` turns its answer into the next action, or into null when the
 * goal is met, and `withoutAnswer` decides when no answer came. A next action goes to `fixRound`,
 * after which the claim is looked at again, up to three times.
 */
import { GOAL_MARKER } from '../../../../../shared/run/goalMarker.ts'
import { ProviderHttpError } from '../../../providers/errors.ts'
import { pickVerifier, type RoleResolution } from '../../../providers/routing.ts'
import { credentialsFor } from '../../credentials.ts'
import { agentLoop } from '../../loop/agentLoop.ts'
import { makeCtx } from '../../run/toolContext.ts'
import { getSessionGoal } from '../../session/goals.ts'
import { evidenceBlock } from '../evidenceBlock.ts'
import { fixRound, isStopped, mayFix, type Work } from '../fixRound.ts'
import type { Check } from './check.ts'

const GOAL_VERIFIER_SYSTEM =
  "You are a strict, evidence-based VERIFIER for an autonomous coding agent. You receive a goal, the working evidence recorded by the harness (files actually changed, commands actually run with exit status), and the agent's final message. Decide ONLY from the evidence: plans, checklists, effort or confident prose are NOT proof. If the evidence proves the goal is met, output exactly one line: GOAL_VERIFIED. Otherwise output exactly one line: GOAL_INCOMPLETE: <the single most important next concrete action>. No other text."

const MAX_LOOKS = 3
/**
 * Bounds the verifier's own loop, in which it may call tools before it answers.
 */
const MAX_TURNS = 6
/**
 * The verifier gets just these two out of the tools prepared for the run, so the editing tools are
 * not offered to it.
 */
const TOOLS: ReadonlySet<string> = new Set(['run_command', 'read_file'])

/** Has another model judge, by the evidence alone, whether the goal of the session is met as the agent says. */
export const goalVerifier: Check = {
  kind: 'goal',
  brokeDown: (reason) => ({
    en: `[goal verifier failed: ${reason}]`,
    ar: `تعذّر التحقق من الهدف: ${reason}`,
  }),
  isDue: ({ run }) => run.mode !== 'plan' && getSessionGoal(run.params.sessionId).goal !== null,
  async look(work) {
    const { run } = work
    // Each turn of the loop is one look and at most one fix round. After a third fix round the
    // loop ends without another look, and no `goal_verified` is emitted.
    for (let looks = 0; looks < MAX_LOOKS; looks++) {
      // Goal and final message are read afresh on each look. If the goal is gone, or the message
      // no longer claims completion, there is no claim left to check.
      const { goal } = getSessionGoal(run.params.sessionId)
      if (goal === null || !work.pass.finalText.includes(GOAL_MARKER)) return
      const verifier = pickVerifier(run.settings, run.params.model)
      const answer = await askVerifier(work, goal, verifier)
      // Has to come before the answer is read: a stopped run can also yield null, and
      // `withoutAnswer` would then report the verifier as unreachable.
      if (isStopped(work)) return

      const nextAction = answer === null ? withoutAnswer(work) : missingIn(answer)
      // Null means that the claim stands, whether the verifier confirmed it or its absence was
      // tolerated.
      if (nextAction === null) {
        run.sink.emit({ type: 'goal_verified', goal })
        run.sink.notice('goal', `[goal verifier] ${verifier.reason}\n`)
        return
      }
      run.sink.notice('goal', {
        en: `\n[goal verifier] not verified yet — ${nextAction}\n`,
        ar: `لم يثبت تحقّق الهدف بعد: ${nextAction}`,
      })
      // The notice above has already told the user what is missing, so a run that may not be fixed
      // simply ends here.
      if (!mayFix(work)) return
      await fixRound(work, fixMessage(work, nextAction))
      if (isStopped(work)) return
    }
  },
}

/** Null when no answer came: the provider failed, or the budget for checks is spent. */
async function askVerifier(work: Work, goal: string, verifier: RoleResolution): Promise<string | null> {
  const { run, prepared } = work
  const { model } = verifier
  try {
    const judged = await run.gates.budget.attempt(async () => {
      // Errors of the silent loop arrive as events. The last one is kept here and thrown once the
      // loop is over, so that `attempt` sees a failed call and not an empty answer.
      let failure: Error | null = null
      const { finalText, usage } = await agentLoop(run, {
        system: GOAL_VERIFIER_SYSTEM,
        messages: [{ role: 'user', text: question(work, goal) }],
        tools: prepared.tools.filter(({ name }) => TOOLS.has(name)),
        ctx: makeCtx(run),
        maxTurns: MAX_TURNS,
        silent: {
          model,
          creds: credentialsFor(run, model, verifier),
          signal: run.signal,
          // A `server_error` becomes status 500, and any other code becomes 0.
          steps(event) {
            // The budget tells a provider that is busy from one that has answered.
            if (event.type === 'error')
              failure = new ProviderHttpError(
                event.code === 'server_error' ? 500 : 0,
                'unknown',
                event.message,
              )
          },
        },
      })
      if (failure) throw failure
      // The cost travels with the text, so that the budget learns what the look has used.
      return { value: finalText, usd: usage.costUsd }
    })
    return judged?.value ?? null
  } catch {
    // Failures of the provider end as null and never reach `brokeDown`; the verifier mode decides
    // what follows.
    return null
  }
}

/**
 * The agent's message is cut to its first 4000 characters, while the evidence block goes in as
 * `evidenceBlock` gives it.
 */
const question = ({ run, pass }: Work, goal: string): string =>
  [
    `GOAL: ${goal}`,
    `EVIDENCE recorded by the harness:\n${evidenceBlock(run)}`,
    `Agent's final message:\n${pass.finalText.slice(0, 4000)}`,
    'You MAY run read-only verification commands yourself (run_command) and read files to check claims. Do NOT modify anything. Then answer with GOAL_VERIFIED or GOAL_INCOMPLETE: <next action>.',
  ].join('\n\n')

/** What is still to do; null when the goal is met. An answer may name both words, and then it is not. */
function missingIn(answer: string): string | null {
  if (answer.includes('GOAL_VERIFIED') && !answer.includes('GOAL_INCOMPLETE')) return null
  // From `GOAL_INCOMPLETE: run the tests` this takes `run the tests`. An answer with neither word,
  // or with nothing after the colon, falls back to the general request below.
  const action = /GOAL_INCOMPLETE:\s*(.*)/.exec(answer)?.[1]?.trim()
  return (action || 'continue the goal').slice(0, 300)
}

/** The user decides what an unchecked claim is worth. */
function withoutAnswer({ run }: Work): string | null {
  // In this mode silence counts as not verified, and the returned text becomes the next action for
  // the agent.
  if (run.tuning.verifierMode === 'fail-closed')
    return 'run the verification commands yourself and show their output (the independent verifier is unreachable)'
  run.sink.notice('goal', {
    en: '\n[goal verifier unreachable — failing open (default posture); the completion claim was NOT independently checked.]\n',
    ar: 'تعذّر الوصول إلى مدقق الهدف، فلم يُفحص ادعاء الاكتمال من جهة مستقلة.',
  })
  return null
}

const fixMessage = ({ run }: Work, nextAction: string): string =>
  `[goal verifier] Your completion claim did NOT survive evidence-based verification. Evidence on record:\n${evidenceBlock(run)}\n\nNext required action: ${nextAction}\n\nDo it now, run the verification commands yourself, and only then end with ${GOAL_MARKER} again.`
