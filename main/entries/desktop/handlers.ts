import { isRecord } from '../../../shared/base/isRecord.ts'
import { messageOf } from '../../../shared/base/messageOf.ts'
import { oneLine } from '../../../shared/base/text.ts'
import type { AGENT, Joined, PlanChoice, ReviewResult } from '../../../shared/bridge/agent.ts'
import type { QUIET } from '../../../shared/bridge/quiet.ts'
import type { SECURITY } from '../../../shared/bridge/security.ts'
import type { SESSIONS } from '../../../shared/bridge/sessions.ts'
import type { StartErrorCode } from '../../../shared/run/failures.ts'
import { isPrompt } from '../../../shared/run/rows.ts'
import type { AgentRunParams, ApprovalDecision } from '../../../shared/run/run.ts'
import { localize, PERMISSION_DECISION_ACTIONS, RUN_ERROR_TEXT } from '../../../shared/run/vocabulary.ts'
import type { ChatMessage } from '../../../shared/session.ts'
import { readField } from '../../../shared/settings/field.ts'
import { fields } from '../../../shared/settings/fields.ts'
import { minimalReport } from '../../agent/engine/completion/taskReport.ts'
import { recordsWritten } from '../../agent/engine/records/files.ts'
import { applyPlanApproval } from '../../agent/engine/session/plans.ts'
import { enqueueUserMessage, forgetUserMessages } from '../../agent/engine/session/queue.ts'
import { stopSubagents } from '../../agent/engine/subagents/atWork.ts'
import { ledgerWritten } from '../../agent/engine/subagents/ledger.ts'
import { reviewWorkingDiff } from '../../agent/gates/review/review.ts'
import { enabledPluginMcpServers } from '../../agent/plugins/store.ts'
import { refCreds } from '../../agent/providers/routing.ts'
import type { Forwards } from '../../ipc/forwards.ts'
import { textOf } from '../../ipc/hub.ts'
import { notifyAbsent } from '../../services/notifications.ts'
import { forgetSession } from '../../services/perSession.ts'
import { clearAllSessions } from '../../services/privacy/clear.ts'
import { load, remove, save } from '../../services/sessions/store.ts'
import { getSettings } from '../../services/settings/store.ts'
import { takeOver } from '../runs/keptRun.ts'
import { endRuns, liveRuns, playRun } from '../runs/liveRuns.ts'
import { dropForPage, flushToPage, sendToPage } from './pageEvents.ts'
import { normalizeRunParams } from './runParams.ts'
import { openWindowRun, type WindowRun } from './windowRun.ts'

/** The window has one run at a time. */
let current: WindowRun | null = null

/** Conversations on their way to the disk. */
const saves = new Set<Promise<unknown>>()

/** For a program that is about to quit: the page may have sent its last words a moment ago. */
export const conversationsSaved = (): Promise<unknown> => Promise.allSettled(saves)

/**
 * The page has gone: it was loaded anew, or its process died. Nobody is left to stop its run, or to be told which
 * conversation it belongs to, so the run ends unheard.
 */
export function endPageWork(): void {
  current?.replace()
  current = null
  dropForPage()
  forgetUserMessages()
}

/** Ends the work of a program that is about to quit, with every command that it has started. */
export async function endAgentWork(): Promise<void> {
  await Promise.all([stopSubagents(), endRuns()])
  await Promise.all([recordsWritten(), ledgerWritten()])
}

/** What the page does with the runs of its window, and with the conversation that one of them may belong to. */
export const agentHandlers: Forwards<typeof AGENT & typeof SESSIONS & typeof SECURITY & typeof QUIET> = {
  agentRun: startRun,
  agentAbort: () => current?.run.stop(),
  agentApproval(decision) {
    if (isDecision(decision)) current?.run.answer(decision)
  },
  agentPlanApprove(sessionId, chosen, feedback) {
    const choice = CHOICES.find((each) => each === chosen) ?? 'revise'
    const { taskModeEnded } = applyPlanApproval(
      textOf(sessionId),
      choice,
      typeof feedback === 'string' ? feedback : '',
    )
    if (taskModeEnded) sendToPage({ type: 'task_mode', taskMode: 'build' })
    return { ok: true, choice }
  },
  agentReviewRun: (sessionId) => reviewSession(textOf(sessionId)),
  async saveSession(session) {
    const saving = save(isRecord(session) ? session : {})
    saves.add(saving)
    try {
      return await saving
    } finally {
      saves.delete(saving)
    }
  },
  outsideRunSince: (sessionId) => outsideRun(textOf(sessionId))?.startedAt ?? null,
  deleteSession: (id) => deleteSession(textOf(id)),
  secClearSessions: () => clearAllSessions(deleteSession),
}

async function deleteSession(sessionId: string): Promise<boolean> {
  const removed = await remove(sessionId)
  const runs = liveRuns().filter((each) => each.sessionId === sessionId)
  if (current && runs.includes(current.run)) current.replace()
  for (const run of runs) run.stop()
  // Not before all its work has ended: it would remember more of it, or may just have been writing it down.
  void Promise.all([stopSubagents(sessionId), ...runs.map(({ end }) => end)]).then(async () => {
    forgetSession(sessionId)
    if (runs.length > 0) await remove(sessionId)
  })
  return removed
}

const CHOICES: readonly PlanChoice[] = ['auto', 'manual', 'revise']

/** Has the model that is chosen now look at the changes in a conversation's workspace, whether an agent runs or not. */
async function reviewSession(sessionId: string): Promise<ReviewResult> {
  try {
    const settings = getSettings()
    const { model, recentPaths, language } = settings
    const session = await load(sessionId)
    const workspace = session?.worktree?.path || session?.workspace || recentPaths[0]
    if (!workspace) return { ok: false, findings: [], error: localize(RUN_ERROR_TEXT.noWorkspace, language) }
    const review = await reviewWorkingDiff(workspace, { model, ...refCreds(settings, model) })
    const { ok, findings, summary = '' } = review
    if (ok) sendToPage({ type: 'review_findings', findings, summary })
    return review
  } catch (failure) {
    return { ok: false, findings: [], error: messageOf(failure) }
  }
}

/**
 * Starts a run in place of the one that is at work, and answers as soon as it has begun. Where a phone or a script has an
 * agent at work in the conversation, the message goes to that one, and the answer holds what it has said.
 */
async function startRun(asked: unknown): Promise<Joined | undefined> {
  const settings = getSettings()
  const repaired = await normalizeRunParams(asked, { model: settings.model, savedMessages })
  if (!repaired.ok) {
    refuseRun(repaired.code, settings.language)
    return undefined
  }
  const { params } = repaired
  current?.replace()
  // What the run before has said still belongs to it.
  flushToPage()
  const joined = joinRun(params)
  if (joined) return joined

  const request = {
    memory: readField(fields.memory, settings),
    ...params,
    // A request without a list wants no servers at all.
    ...(params.mcpServers && { mcpServers: [...params.mcpServers, ...enabledPluginMcpServers()] }),
  }
  const title = oneLine(params.messages.find(isPrompt)?.content ?? '', 48)
  follow(openWindowRun((owner) => playRun(request, title, owner)))
  return undefined
}

const outsideRun = (sessionId: string) =>
  liveRuns().find((run) => run.sessionId === sessionId && run.from !== 'window')

function joinRun({ sessionId, messages }: AgentRunParams): Joined | undefined {
  let joined: Joined | undefined
  if (!outsideRun(sessionId)) return undefined
  follow(
    openWindowRun((owner) => {
      const taken = takeOver(sessionId, owner)
      if (!taken) throw new Error('RUN_ENDED')
      const { run, ...conversation } = taken
      joined = conversation
      return run
    }),
  )
  const text = messages.findLast(isPrompt)?.content
  if (text) enqueueUserMessage(sessionId, text)
  return joined
}

/** Makes a run the window's own. */
function follow(next: WindowRun): void {
  current = next
  void next.run.returned.then(() => {
    if (current !== next) return
    current = null
    void notifyAbsent('Varova', 'Agent run finished')
  })
}

/** A conversation that cannot be read has nothing to repeat. */
async function savedMessages(sessionId: string): Promise<ChatMessage[]> {
  const session = sessionId ? await load(sessionId).catch(() => null) : null
  return session?.messages ?? []
}

function refuseRun(code: StartErrorCode, language: string): void {
  const { nextEn, nextAr, ...text } = RUN_ERROR_TEXT.badParams
  const message = localize(text, language)
  sendToPage({ type: 'error', message, code })
  sendToPage(minimalReport(message, localize({ en: nextEn, ar: nextAr }, language)))
  sendToPage({ type: 'turn_end' })
}

const ACTIONS: ReadonlySet<unknown> = new Set(PERMISSION_DECISION_ACTIONS)

const isDecision = (value: unknown): value is ApprovalDecision =>
  isRecord(value) && typeof value.requestId === 'string' && ACTIONS.has(value.action)
