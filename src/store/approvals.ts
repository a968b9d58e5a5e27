import type { ApprovalRequestEvent } from '../../shared/run/events.ts'
import type { PermissionDecisionAction } from '../../shared/run/vocabulary.ts'
import { commandHead, firstDetailLine } from '../lib/commandHead.ts'
import type { Slice } from './appStore.ts'
import { ask } from './bridge.ts'
import type { Effect } from './events/effect.ts'
import type { AppState, DiffViewRequest, PendingApproval } from './state.ts'
import { tell } from './tell.ts'

export interface ApprovalActions {
  /** Answers the request on show. The text is the answer to a question, or the scope of a rule to remember. */
  decideApproval(action: PermissionDecisionAction, text?: string): Promise<void>
}

interface Waiting {
  request: PendingApproval
  /** A file to be written is shown with its change. */
  diff: DiffViewRequest | null
}

/** All requests without an answer, the newest last. That one is on show; the others come back after it. */
let waiting: Waiting[] = []

export const approvalRequested: Effect<'approval_request'> = ({ store }, event) => {
  const asked = read(event)
  // Another conversation takes the card away, and with it all that waited behind.
  waiting = store.pendingApproval ? [...waiting, asked] : [asked]
  return { state: { pendingApproval: asked.request, ...diffBeside(asked, store) } }
}

/** The page without the requests of a run that has ended: nobody waits for an answer to them any more. */
export function withoutRunApprovals(store: AppState): Pick<AppState, 'pendingApproval' | 'diffView'> {
  // An MCP server asks by itself, whether an agent runs or not.
  waiting = store.pendingApproval ? waiting.filter(({ request }) => request.kind === 'mcp_elicitation') : []
  const next = waiting.at(-1)
  return { pendingApproval: next?.request ?? null, ...diffBeside(next, store) }
}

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
    waiting = waiting.filter((one) => one.request !== request)
    set((now) => {
      // A newer request has come meanwhile, or the conversation has changed.
      if (now.pendingApproval !== request) return {}
      const next = waiting.at(-1)
      return { pendingApproval: next?.request ?? null, ...diffBeside(next, now) }
    })
  },
})

/** The diff on show answers for the request on show. One that the user has opened stays. */
function diffBeside(shown: Waiting | undefined, { diffView }: AppState): Pick<AppState, 'diffView'> {
  return { diffView: shown?.diff ?? (diffView?.approvalRequestId ? null : diffView) }
}

function read({ requestId, kind, title, detail, payload }: ApprovalRequestEvent): Waiting {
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
