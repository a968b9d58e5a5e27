import { isDeepStrictEqual } from 'node:util'
import type { ApprovalRequest } from '../../../../shared/run/run.ts'
import { rememberAllow, rememberDeny, sessionVerdict } from '../../../services/approvals/sessions.ts'
import { auditAppend } from '../../../services/log/audit.ts'
import { redactText } from '../../../services/log/redact.ts'
import { shouldAutoApprove, withForce } from '../../gates/permission.ts'
import { placesOf } from '../../gates/places.ts'
import { readOnlyRule } from '../../gates/readOnly.ts'
import { rememberDoomDecision } from '../calls/doomLoop.ts'
import { checkpointBeforeWrite } from '../run/checkpoints.ts'
import { currentMode, isAborted, type Run } from '../run/run.ts'
import { askUser } from './ask.ts'
import { cardOf } from './card.ts'
import { learnFromDenial } from './denial.ts'
import { mcpNotice } from './mcpOptIn.ts'

/**
 * Whether an action may go ahead: the one place that decides it, for the run and its subagents. The first rule that
 * settles it counts, and without one the user is asked. No answer is a refusal.
 */
export async function gate(run: Run, asked: ApprovalRequest, fromSubagent = false): Promise<boolean> {
  if (currentMode(run) === 'plan') return false
  const { kind } = asked
  const findPlaces = async () => (kind === 'write' || kind === 'delete' ? placesOf(asked, run.workspace) : [])
  const places = await findPlaces()
  const broken = readOnlyRule(run.taskMode, run.workspace, asked, places)
  if (broken) {
    run.sink.notice(run.taskMode, {
      en: `\n[${run.taskMode} mode is read-only: ${broken.en}]\n`,
      ar: `هذا الوضع للقراءة فقط: ${broken.ar}`,
    })
    return false
  }
  if (kind === 'doom_loop') return decideDoomLoop(run, asked)

  if (!(await decide(run, withForce(asked, run.taskMode, places), fromSubagent))) return false
  if (kind === 'write') {
    run.flags.wrote = true
    await checkpointBeforeWrite(run)
    // The copy of a large workspace takes seconds, in which the user may have stopped the run.
    if (isAborted(run)) return false
  }
  // A link that was put there while the card was open would send the change elsewhere.
  if (isDeepStrictEqual(await findPlaces(), places)) return true
  throw new Error(
    `PLACE_CHANGED: while the user was asked, a link was put on the way to ${places.join(', ')}. Nothing was changed. Look at the folder with list_dir before you try again.`,
  )
}

async function decide(run: Run, request: ApprovalRequest, fromSubagent: boolean): Promise<boolean> {
  const remembered = sessionVerdict(run.params.sessionId, request)
  if (remembered === 'deny') return false
  // A forced request wants a person's own eyes, whatever they have allowed before.
  if (remembered === 'allow' && !request.force) return true

  // No mode stands in for the user where a server's tool was never asked for.
  const unasked = mcpNotice(run, request)
  if (unasked) run.sink.notice('mcp', unasked)
  else if (shouldAutoApprove(currentMode(run), request)) return true
  return askAndRemember(run, request, fromSubagent)
}

async function askAndRemember(run: Run, request: ApprovalRequest, fromSubagent: boolean): Promise<boolean> {
  const { workspace } = run
  const { sessionId } = run.params
  const { kind, title } = request
  const card = cardOf(request, workspace, fromSubagent)
  const decision = await askUser(run, card)
  // What the card has said is kept, unless the user wrote something else there.
  const scope = decision?.value?.trim() || card.payload.scope
  auditAppend('permission', { kind, title, ...auditedCommand(request), action: decision?.action ?? 'deny' })
  switch (decision?.action) {
    case undefined:
      return false
    case 'deny':
      if (kind === 'command') learnFromDenial(run, request)
      return false
    case 'never':
    case 'never_always':
      rememberDeny(sessionId, workspace, request, scope)
      return false
    case 'always':
    case 'always_project':
      if (!request.force) rememberAllow(sessionId, workspace, request, scope)
      return true
    case 'always_session':
      if (!request.force) rememberAllow(sessionId, null, request, scope)
      return true
    case 'allow':
    case 'answer':
      return true
  }
}

const auditedCommand = ({ payload: { command } }: ApprovalRequest) =>
  command === undefined ? {} : { cmd: redactText(command).text.slice(0, 200) }

/** The answer holds for the whole session, so only one that the user has given is kept. */
async function decideDoomLoop(run: Run, { kind, title, detail, payload }: ApprovalRequest): Promise<boolean> {
  const { sessionId } = run.params
  if (shouldAutoApprove(currentMode(run), { kind })) {
    run.sink.notice(run.taskMode, {
      en: '\n[full-access: continuing past a detected loop without asking.]\n',
      ar: 'يتكرر الاستدعاء نفسه، ويستمر الوكيل دون سؤال لأن الوصول كامل.',
    })
    rememberDoomDecision(sessionId, 'proceed')
    return true
  }
  const decision = await askUser(run, { kind, title, detail, payload: { ...payload } })
  const proceed = decision !== null && PROCEED.has(decision.action)
  if (decision) rememberDoomDecision(sessionId, proceed ? 'proceed' : 'stop')
  return proceed
}

export const PROCEED: ReadonlySet<string> = new Set(['allow', 'always', 'always_session', 'always_project'])
