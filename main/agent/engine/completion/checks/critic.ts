/*
 * Gets a second opinion on a run's changes once they are large or touch a test. The touched files
 * go through the mechanical fake-test sweep, then the working diff goes to a model chosen by
 * `pickVerifier`, within the budget for checks. Critical findings and fakes of high severity are
 * merged into one message for `fixRound`, while milder model findings are only counted. The counts
 * are kept on `work.critic` and sent out as an event before any fixing starts.
 */
import { resolve } from 'node:path'
import type { ReviewFinding } from '../../../../../shared/run/events.ts'
import { timeLimit } from '../../../../services/net/timeLimit.ts'
import { detectFakeTests, type FakeTestFinding } from '../../../gates/fakeTests/sweep.ts'
import { reviewWorkingDiff } from '../../../gates/review/review.ts'
import { pickVerifier } from '../../../providers/routing.ts'
import { credentialsFor } from '../../credentials.ts'
import { whileBeating } from '../../loop/heartbeat.ts'
import type { Run } from '../../run/run.ts'
import { fixRound, isStopped, mayFix } from '../fixRound.ts'
import type { Check } from './check.ts'

/** So many files are worth a second opinion, and so is any test: work is judged by it. */
const MANY_FILES = 3
/**
 * Matches names such as `a.test.ts`, `b.spec.mjs` and `c_test.py`, in upper or lower case.
 */
const TEST_FILE = /\.(?:test|spec)\.[cm]?[jt]s|_test\.py$/i
const REVIEW_MS = 120_000

/** Has another model look for what is wrong with the work. */
export const critic: Check = {
  kind: 'critic',
  brokeDown: (reason) => ({
    en: `[critic gate failed: ${reason}]`,
    ar: `تعذّرت المراجعة الناقدة: ${reason}`,
  }),
  // With `a.ts` alone the check is not due; with `a.test.ts` alone, or with three plain files, it
  // is, provided that the run wrote something and the gate is switched on.
  isDue({ run }) {
    const files = [...run.evidence.touchedFiles]
    const isWorthIt = files.length >= MANY_FILES || files.some((file) => TEST_FILE.test(file))
    return run.flags.wrote && run.tuning.criticGate && isWorthIt
  },
  async look(work) {
    const { run } = work
    run.sink.notice('critic', {
      en: '\n[critic] adversarial review of the working diff…\n',
      ar: 'مراجعة ناقدة للتغييرات…',
    })
    const files = [...run.evidence.touchedFiles].map((file) => resolve(run.workspace, file))
    const { findings: signs } = await detectFakeTests({ files })
    // Signs of lower severity go no further: they neither start a fix round nor show in the
    // notice.
    const fakes = signs.filter(({ severity }) => severity === 'high')
    const review = await run.gates.budget.attempt(async () => ({ value: await askCritic(run) }))
    // Without a usable review, or after a stop, no verdict is recorded or emitted.
    if (!review?.value.ok || isStopped(work)) return

    const { findings, summary = '' } = review.value
    const critical = findings.filter(({ severity }) => severity === 'critical')
    // Five findings of which two are critical give 5 and 2 here: the second number is part of the
    // first.
    work.critic = { findings: findings.length, critical: critical.length, summary: summary.slice(0, 600) }
    run.sink.emit({ type: 'critic_verdict', ...work.critic })
    if (critical.length + fakes.length === 0) return
    // Asked before the notice, so that it announces a fix round only when one is allowed.
    const isMended = mayFix(work)
    run.sink.notice('critic', {
      en: `\n[critic] ${critical.length} critical finding(s), ${fakes.length} fake-test finding(s)${isMended ? ' — one auto-fix round starting' : ''}\n`,
      ar: `الملاحظات الحرجة: ${critical.length}، والاختبارات الوهمية: ${fakes.length}${isMended ? '. تبدأ جولة إصلاح واحدة' : ''}`,
    })
    await fixRound(work, fixMessage(critical, fakes))
  },
}

function askCritic(run: Run) {
  const critic = pickVerifier(run.settings, run.params.model)
  const reviewer = { model: critic.model, ...credentialsFor(run, critic.model, critic) }
  // The signal is built from the run's own and a limit of two minutes.
  const signal = timeLimit(REVIEW_MS, run.signal)
  return whileBeating(run, reviewWorkingDiff(run.workspace, reviewer, { signal }))
}

/**
 * A finding without a line number shows the file alone, as in `(a.ts)` against `(a.ts:12)`. The
 * section on fakes is left out when there are none.
 */
const fixMessage = (critical: readonly ReviewFinding[], fakes: readonly FakeTestFinding[]): string =>
  [
    '[adversarial critic] A read-only critic reviewed your working diff and found issues (mocked/faked tests, facade code, broken imports, unverified claims):',
    critical.map(({ file, line, note }) => `- (${file}${line ? `:${line}` : ''}) ${note}`).join('\n'),
    ...(fakes.length > 0
      ? [`DETERMINISTIC FAKE-TEST GATE (no model — mechanical facts):\n${fakes.map(fakeLine).join('\n')}`]
      : []),
    "Fix them for real — no mocked tests, no facade code — then re-run the project's verification.",
  ].join('\n\n')

const fakeLine = ({ file, line, rule, note }: FakeTestFinding): string =>
  `- ${file}:${line} [${rule}] ${note}`
