import type { ApprovalRequestEvent } from '../../shared/run/events.ts'
import type { PermissionDecisionAction } from '../../shared/run/vocabulary.ts'
import { commandHead, firstDetailLine } from '../lib/commandHead.ts'
import type { Slice } from './appStore.ts'
import { ask } from './bridge.ts'
import type { Effect } from './events/effect.ts'
import type { PendingApproval, WaitingApproval } from './state/conversation.ts'
import type { AppState } from './state.ts'
import { tell } from './tell.ts'

export interface ApprovalActions {
  /** Answers the request on show. The text is the answer to a question, or the scope of a rule to remember. */
  decideApproval(action: PermissionDecisionAction, text?: string): Promise<void>
}

type Approvals = Pick<AppState, 'waitingApprovals' | 'pendingApproval' | 'diffView'>

export const approvalRequested: Effect<'approval_request'> = ({ store }, event) => ({
  state: withApprovals(store, [...store.waitingApprovals, read(event)]),
})

/** The page without the requests of a run that has ended: nobody waits for an answer to them any more. */
export const withoutRunApprovals = (store: AppState): Approvals =>
  withApprovals(
    store,
    // An MCP server asks by itself, whether an agent runs or not.
    store.waitingApprovals.filter(({ request }) => request.kind === 'mcp_elicitation'),
  )

export const approvalSlice: Slice<ApprovalActions> = (set, get) => ({
  async decideApproval(action, text) {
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
    set((now) =>
      withApprovals(
        now,
        now.waitingApprovals.filter((one) => one.request !== request),
      ),
    )
  },
})

function withApprovals({ diffView }: AppState, waitingApprovals: readonly WaitingApproval[]): Approvals {
  const shown = waitingApprovals.at(-1)
  return {
    waitingApprovals,
    pendingApproval: shown?.request ?? null,
    // The diff on show answers for the request on show. One that the user has opened stays.
    diffView: shown?.diff ?? (diffView?.approvalRequestId ? null : diffView),
  }
}

function read({ requestId, kind, title, detail, payload }: ApprovalRequestEvent): WaitingApproval {
  const { toolName, command, choices, allowText, path, oldText, newText } = payload ?? {}
  const text = (value: unknown) => (typeof value === 'string' ? value : '')
  return {
    request: {
      requestId,
      kind,
      title,
      detail,
      ...(typeof toolName === 'string' && { toolName }),
      ...(typeof command === 'string' && { command }),
      ...(choices !== undefined && { choices }),
      ...(allowText !== undefined && { allowText }),
    },
    diff:
      kind === 'write' && typeof path === 'string'
        ? { title, path, oldText: text(oldText), newText: text(newText), approvalRequestId: requestId }
        : null,
  }
}

function answer(request: PendingApproval, action: PermissionDecisionAction, text: string): Promise<unknown> {
  const { requestId, kind } = request
  if (kind === 'mcp_elicitation') {
    const content = action === 'answer' && text ? [{ text }] : []
    return ask('mcpElicitDecision', requestId, elicitationAnswer(action, text), ...content)
  }
  const value = text || (kind === 'command' && REMEMBERS.has(action) ? programOf(request) : '')
  return ask('agentApproval', { requestId, action, ...(value && { value }) })
}

const REMEMBERS: ReadonlySet<PermissionDecisionAction> = new Set([
  'always',
  'always_session',
  'always_project',
])

/** A rule is remembered for the program, not for this very command line. */
const programOf = ({ command, detail }: PendingApproval): string =>
  commandHead(command || firstDetailLine(detail))

function elicitationAnswer(action: PermissionDecisionAction, text: string): 'accept' | 'decline' | 'cancel' {
  if (action === 'deny' || action === 'never' || action === 'never_always') return 'decline'
  return action === 'answer' && !text ? 'cancel' : 'accept'
}
