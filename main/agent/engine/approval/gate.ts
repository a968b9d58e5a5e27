import { resolve } from 'node:path'
import { oneLine } from '../../../../shared/base/text.ts'
import type { ApprovalRequest } from '../../../../shared/run/run.ts'
import { rememberAllow, rememberDeny, sessionVerdict } from '../../../services/approvals/sessions.ts'
import { auditAppend } from '../../../services/log/audit.ts'
import { isMutatingCommand } from '../../../services/safety/mutating.ts'
import { shouldAutoApprove } from '../../gates/permission.ts'
import { TASK_MODE_SPECS } from '../../prompts/taskModes.ts'
import { rememberDoomDecision } from '../calls/doomLoop.ts'
import { checkpointBeforeWrite } from '../run/checkpoints.ts'
import { currentMode, isAborted, type Run } from '../run/run.ts'
import { askUser } from './ask.ts'
import { cardDetail } from './card.ts'
import { mcpNotice } from './mcpOptIn.ts'

/**
 * Whether an action may go ahead: the one place that decides it, for the run and its subagents. The first rule that
 * settles it counts, and without one the user is asked. No answer is a refusal.
 */
export async function gate(run: Run, request: ApprovalRequest, fromSubagent = false): Promise<boolean> {
  if (currentMode(run) === 'plan') return false
  const broken = readOnlyRule(run, request)
  if (broken) {
    run.sink.notice(run.taskMode, `\n[${run.taskMode} mode is read-only: ${broken}]\n`)
    return false
  }
  if (request.kind === 'doom_loop') return decideDoomLoop(run, request)

  const allowed = await decide(run, request, fromSubagent)
  if (!allowed || request.kind !== 'write') return allowed
  run.flags.wrote = true
  await checkpointBeforeWrite(run)
  // The copy of a large workspace takes seconds, in which the user may have stopped the run.
  return !isAborted(run)
}

async function decide(run: Run, request: ApprovalRequest, fromSubagent: boolean): Promise<boolean> {
  const remembered = sessionVerdict(run.params.sessionId, request)
  if (remembered) return remembered === 'allow'

  // No mode stands in for the user where a server's tool was never asked for.
  const unasked = mcpNotice(run, request)
  if (unasked) run.sink.notice('mcp', unasked)
  else if (shouldAutoApprove(currentMode(run), request)) return true
  return askAndRemember(run, request, fromSubagent)
}

async function askAndRemember(run: Run, request: ApprovalRequest, fromSubagent: boolean): Promise<boolean> {
  const { workspace } = run
  const { sessionId } = run.params
  const { kind, title, payload } = request
  const decision = await askUser(run, {
    kind,
    title: fromSubagent ? `[subagent] ${title}` : title,
    detail: cardDetail(request, workspace),
    payload: { ...payload },
  })
  auditAppend('permission', { kind, title, action: decision?.action ?? 'deny' })
  switch (decision?.action) {
    case undefined:
    case 'deny':
      return false
    case 'never':
    case 'never_always':
      rememberDeny(sessionId, workspace, request, decision.value)
      return false
    case 'always':
    case 'always_project':
      rememberAllow(sessionId, workspace, request, decision.value)
      return true
    case 'always_session':
      rememberAllow(sessionId, null, request, decision.value)
      return true
    case 'allow':
    case 'answer':
      return true
  }
}

/** What the run's task mode has against the request; null when nothing. */
function readOnlyRule(
  { taskMode, workspace }: Run,
  { kind, title, payload }: ApprovalRequest,
): string | null {
  if (!TASK_MODE_SPECS[taskMode].readOnly) return null
  const { path, command = '', toolName, destructive } = payload
  if (kind === 'write' || kind === 'delete') {
    const isPlan = kind === 'write' && path && resolve(workspace, path) === resolve(workspace, 'plan.md')
    return taskMode === 'plan' && isPlan ? null : `${kind} denied — ${oneLine(path ?? title, 120)}`
  }
  if (kind === 'command' && isMutatingCommand(command))
    return `command mutates state — ${oneLine(command, 120)}`
  if (kind === 'mcp' && destructive) return `destructive tool denied — ${toolName}`
  return null
}

/** The answer holds for the whole session, so only one that the user has given is kept. */
async function decideDoomLoop(run: Run, { kind, title, detail, payload }: ApprovalRequest): Promise<boolean> {
  const { sessionId } = run.params
  if (shouldAutoApprove(currentMode(run), { kind })) {
    run.sink.notice(run.taskMode, '\n[full-access: continuing past a detected loop without asking.]\n')
    rememberDoomDecision(sessionId, 'proceed')
    return true
  }
  const decision = await askUser(run, { kind, title, detail, payload: { ...payload } })
  const proceed = decision !== null && PROCEED.has(decision.action)
  if (decision) rememberDoomDecision(sessionId, proceed ? 'proceed' : 'stop')
  return proceed
}

const PROCEED: ReadonlySet<string> = new Set(['allow', 'always', 'always_session', 'always_project'])
