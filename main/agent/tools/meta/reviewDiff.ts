/*
 * Passes the context's review on to two readers: the run gets the findings as an event, and the
 * model gets them as text, one line each. A missing reviewer, a review that is not ok and one that
 * throws all end as a failed outcome with a message.
 */
import { messageOf } from '../../../../shared/base/messageOf.ts'
import type { ReviewFinding } from '../../../../shared/run/events.ts'
import { fail, ok, type ToolArgs, type ToolContext, type ToolOutcome } from '../../toolkit/context.ts'

/** Has somebody else read what has changed in the folder. */
export async function reviewDiffTool(_: ToolArgs, ctx: ToolContext): Promise<ToolOutcome> {
  if (!ctx.reviewDiff) return fail('Review is unavailable in this context.')
  try {
    const review = await ctx.reviewDiff()
    if (!review.ok) return fail(review.error || 'Review failed.')
    const { findings, summary = '' } = review
    // Comes before the check for an empty list, so a review without findings is reported to the
    // run as well.
    ctx.emit({ type: 'review_findings', findings, summary })
    if (findings.length === 0) return ok(summary || 'No issues found — the diff looks clean.')
    const lines = findings.map(lineOf).join('\n')
    return ok(
      `${summary || `${findings.length} finding(s)`}\n${lines}\n\n[Address critical and major findings before declaring the task done; explain any you intentionally skip.]`,
    )
  } catch (failure) {
    return fail(`Review failed: ${messageOf(failure)}`)
  }
}

/**
 * A line that is absent or 0 leaves only the file name.
 */
const lineOf = ({ severity, file, line, note }: ReviewFinding): string =>
  `- [${severity}] ${file}${line ? `:${line}` : ''} — ${note}`
