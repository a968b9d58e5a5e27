/*
 * Keeps the requests that wait for a decision of the user and sends each decision to the main
 * half. An incoming event is read into a card and, for a written file, a diff, and joins the end
 * of the list. A decision goes out for the card on show, and the request then leaves the list by
 * its id. Each change of the list passes through `withApprovals`, which derives the card and the
 * diff from it, so the three fields of the state stay in step.
 */
import type { ApprovalRequestEvent } from '../../../shared/run/events.ts'
import { requestTitle } from '../../../shared/run/requestTitles.ts'
import type { PermissionDecisionAction } from '../../../shared/run/vocabulary.ts'
import { requestDetail } from '../../lib/requestDetails.ts'
import type { Slice } from '../appStore.ts'
import { ask } from '../bridge.ts'
import type { Effect } from '../events/effect.ts'
import type { PendingApproval, WaitingApproval } from '../state/conversation.ts'
import type { AppState } from '../state.ts'
import { tell } from '../tell.ts'

export interface ApprovalActions {
  /** Answers the request on show. The text is the answer to a question, or the scope of a rule to remember. */
  decideApproval(action: PermissionDecisionAction, text?: string): Promise<void>
  /** Takes away a request that was answered elsewhere. */
  approvalAnswered(requestId: string): void
}

type Approvals = Pick<AppState, 'waitingApprovals' | 'pendingApproval' | 'diffView'>

/**
 * The title and detail are replaced before `read`, because it copies the title into both the card
 * and the diff.
 */
export const approvalRequested: Effect<'approval_request'> = ({ store, isArabic }, event) => {
  const request = read({
    ...event,
    title: requestTitle(event, isArabic),
    detail: requestDetail(event, isArabic),
  })
  return { state: withApprovals(store, [...store.waitingApprovals, request]) }
}

/** The page without the requests of a run that has ended: nobody waits for an answer to them any more. */
export const withoutRunApprovals = (store: AppState): Approvals =>
  withApprovals(
    store,
    // An MCP server asks by itself, whether an agent runs or not.
    store.waitingApprovals.filter(({ request }) => request.kind === 'mcp_elicitation'),
  )

export const approvalSlice: Slice<ApprovalActions> = (set, get) => ({
  async decideApproval(action, text) {
    // Held from before the wait: a newer request may be on show by the time the answer is sent,
    // and this one must still be the one that leaves.
    const request = get().pendingApproval
    if (!request) return
    try {
      await answer(request, action, text?.trim() ?? '')
    } catch {
      tell(
        get,
        'Could not send the decision — the card was closed locally.',
        'تعذّر إرسال القرار — أُغلقت البطاقة محلياً.',
      )
    }
    // Reached after a failure as well, since the catch swallows it.
    get().approvalAnswered(request.requestId)
  },
  // Filters the list as it is now, so that requests which came during a wait are kept. An unknown
  // id removes nothing.
  approvalAnswered: (requestId) =>
    set((now) =>
      withApprovals(
        now,
        now.waitingApprovals.filter(({ request }) => request.requestId !== requestId),
      ),
    ),
})

/**
 * The list is in order of arrival and the last one is shown. With a write 'w' and then a command
 * 'c', the card is 'c' and the diff of 'w' is hidden; once 'c' is gone, 'w' is last again and its
 * diff returns.
 */
function withApprovals({ diffView }: AppState, waitingApprovals: readonly WaitingApproval[]): Approvals {
  const shown = waitingApprovals.at(-1)
  return {
    waitingApprovals,
    pendingApproval: shown?.request ?? null,
    // The diff on show answers for the request on show. One that the user has opened stays.
    diffView: shown?.diff ?? (diffView?.approvalRequestId ? null : diffView),
  }
}

/**
 * Fields that are absent or of the wrong type are left out of the card. A flag counts only when it
 * is exactly true.
 */
function read({ requestId, kind, title, detail, payload }: ApprovalRequestEvent): WaitingApproval {
  const {
    toolName,
    choices,
    allowText,
    path,
    oldText,
    newText,
    onceOnly,
    isDangerous,
    scope,
    reason,
    isReview,
    isSignIn,
    isMade,
  } = payload ?? {}
  const text = (value: unknown) => (typeof value === 'string' ? value : '')
  return {
    request: {
      requestId,
      kind,
      title,
      detail,
      ...(typeof toolName === 'string' && { toolName }),
      ...(choices !== undefined && { choices }),
      ...(allowText !== undefined && { allowText }),
      ...(onceOnly === true && { onceOnly }),
      ...(isDangerous === true && { isDangerous }),
      ...(isReview === true && { isReview }),
      ...(isSignIn === true && { isSignIn }),
      ...(typeof scope === 'string' && { scope }),
      ...((reason === 'programs' || reason === 'policy' || reason === 'memory') && { reason }),
    },
    diff:
      kind === 'write' && typeof path === 'string' && isMade !== true
        ? { title, path, oldText: text(oldText), newText: text(newText), approvalRequestId: requestId }
        : null,
  }
}

function answer(request: PendingApproval, action: PermissionDecisionAction, text: string): Promise<unknown> {
  const { requestId, kind } = request
  if (kind === 'mcp_elicitation') {
    // A list, so that spreading it leaves the argument out altogether when there is no text.
    const content = action === 'answer' && text ? [{ text }] : []
    return ask('mcpElicitDecision', requestId, elicitationAnswer(action, text), ...content)
  }
  return ask('agentApproval', { requestId, action, ...(text && { value: text }) })
}

/**
 * For example, 'answer' with 'yes' accepts, 'answer' with nothing typed cancels, and 'allow'
 * accepts without any text.
 */
function elicitationAnswer(action: PermissionDecisionAction, text: string): 'accept' | 'decline' | 'cancel' {
  if (action === 'deny' || action === 'never' || action === 'never_always') return 'decline'
  return action === 'answer' && !text ? 'cancel' : 'accept'
}
