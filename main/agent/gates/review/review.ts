/*
 * Sends the uncommitted changes of a workspace to a model and turns the answer into findings with
 * a summary. The diff is captured first, and a missing repository or an empty diff ends the review
 * before any model is called. Failures come back as results too, so a caller has to look at `ok`
 * before it reads an empty list of findings as good news.
 */
import { messageOf } from '../../../../shared/base/messageOf.ts'
import { fenced } from '../../../../shared/base/text.ts'
import type { ReviewResult } from '../../../../shared/bridge/agent.ts'
import type { ProviderCredentials } from '../../../../shared/models/info.ts'
import type { ModelConfig } from '../../../../shared/models/providers.ts'
import { redactSecrets } from '../../../services/safety/redact.ts'
import { collectAnswer } from '../../providers/collectText.ts'
import { credentialsIn } from '../../providers/routing.ts'
import type { StopReason } from '../../providers/types.ts'
import { captureWorkingDiff } from './diff.ts'
import { buildReviewSummary, parseReviewFindings } from './findings.ts'

/**
 * The keys asked for here are those that parseReviewFindings reads. Renaming `file` or `note` on
 * one side alone would lose findings, because an item without either is dropped.
 */
const REVIEW_SYSTEM = `You are a senior code reviewer (Varova-Review). You receive the working-tree diff of the current repository. Review ONLY what changed. Respond with a JSON array — no prose before or after — of findings:
[{"severity":"critical|major|minor|nit","file":"path/relative.ts","line":123,"note":"one-sentence issue and the concrete fix"}]
Order findings by severity (critical first). Cite real files from the diff with an approximate line when possible. Cover: correctness bugs, security issues, performance traps, broken tests/builds, and style drift the repo clearly avoids. If the diff is clean, respond with []. Never invent files or problems.`

/** For callers that nobody can stop. */
const REVIEW_MS = 120_000
const REVIEW_OUTPUT_CAP = 16_000

interface Reviewer extends ProviderCredentials {
  model: ModelConfig
}

interface ReviewOptions {
  /**
   * A signal from the caller replaces the default time limit; the two are not combined.
   */
  signal?: AbortSignal
  maxRetries?: number
}

/** Has a model read all that has changed in a folder since its last commit. Never rejects. */
export async function reviewWorkingDiff(
  workspace: string,
  reviewer: Reviewer,
  { signal = AbortSignal.timeout(REVIEW_MS), maxRetries }: ReviewOptions = {},
): Promise<ReviewResult> {
  try {
    const diff = await captureWorkingDiff(workspace)
    // Null stands for no repository and the empty string for no changes. Both are falsy, so this
    // test has to come first.
    if (diff === null) return failed('Not a git repository (or git missing) — nothing to review.')
    if (!diff)
      return { ok: true, findings: [], clean: true, summary: 'Working tree is clean — nothing to review.' }

    const { text, stopReason } = await collectAnswer({
      model: reviewer.model,
      ...credentialsIn(reviewer),
      system: REVIEW_SYSTEM,
      messages: [{ role: 'user', text: `Review this working diff.\n\n${fenced(diff, 'diff')}` }],
      signal,
      promptCaching: false,
      ...(maxRetries !== undefined && { maxRetries }),
    })
    // Such an answer must not reach the parser: it could yield an empty list, which the summary
    // would word as a diff without issues.
    if (UNANSWERED.has(stopReason) || !text.trim()) return failed('Review model call failed — try again.')
    // The cut may fall in the middle of the JSON; the parser then still recovers the records that
    // are whole.
    const findings = parseReviewFindings(text.slice(0, REVIEW_OUTPUT_CAP))
    return { ok: true, findings, summary: buildReviewSummary(findings) }
  } catch (failure) {
    return failed(redactSecrets(messageOf(failure)))
  }
}

const UNANSWERED: ReadonlySet<StopReason> = new Set(['refusal', 'content_filter', 'context_full'])

const failed = (error: string): ReviewResult => ({ ok: false, findings: [], error })
