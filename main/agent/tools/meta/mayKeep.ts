import type { ApprovalPayload } from '../../../../shared/run/run.ts'
import { getRunGates } from '../../gates/runGates.ts'
import type { ToolContext } from '../../toolkit/context.ts'

/**
 * Whether a text may be kept for later sessions. That needs no question until the run has read what outsiders can
 * write: a page that says "remember this" would speak in every later task.
 */
export async function mayKeep(
  ctx: Pick<ToolContext, 'sessionId' | 'approve'>,
  title: string,
  payload: Pick<ApprovalPayload, 'path' | 'oldText'> & { newText: string },
): Promise<boolean> {
  if (!getRunGates(ctx.sessionId)?.taint.hasActive()) return true
  return ctx.approve({
    kind: 'write',
    title,
    // What is to be forgotten is an old text without a new one.
    detail: payload.newText || (payload.oldText ?? ''),
    payload,
    force: true,
    reason: 'memory',
  })
}
