import { isRecord } from '../../../shared/base/isRecord.ts'
import type { AGENT, PlanChoice } from '../../../shared/bridge/agent.ts'
import type { ApprovalDecision } from '../../../shared/run/run.ts'
import { localize, PERMISSION_DECISION_ACTIONS, RUN_ERROR_TEXT } from '../../../shared/run/vocabulary.ts'
import type { ChatMessage } from '../../../shared/session.ts'
import { minimalReport } from '../../agent/engine/completion/taskReport.ts'
import { recordsWritten } from '../../agent/engine/records/files.ts'
import { runAgent } from '../../agent/engine/run/runAgent.ts'
import { applyPlanApproval } from '../../agent/engine/session/plans.ts'
import type { Forwards } from '../../ipc/forwards.ts'
import { textOf } from '../../ipc/hub.ts'
import { load } from '../../services/sessions/store.ts'
import { getSettings } from '../../services/settings/store.ts'
import { flushToPage, sendToPage } from './pageEvents.ts'
import { normalizeRunParams } from './runParams.ts'
import { openWindowRun, type WindowRun } from './windowRun.ts'

/** The window has one run at a time. */
let current: WindowRun | null = null
let currentEnd: Promise<void> = Promise.resolve()

/** Ends the work of a program that is about to quit, with every command that it has started. */
export async function endAgentWork(): Promise<void> {
  current?.stop()
  await currentEnd
  await recordsWritten()
}

/** What the page does with the runs of its window. */
export const agentHandlers: Forwards<typeof AGENT> = {
  agentRun: startRun,
  agentAbort: () => current?.stop(),
  agentApproval(decision) {
    if (isDecision(decision)) current?.answer(decision)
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
}

const CHOICES: readonly PlanChoice[] = ['auto', 'manual', 'revise']

/** Starts a run in place of the one that is at work, and answers as soon as it has begun. */
async function startRun(request: unknown): Promise<void> {
  const settings = getSettings()
  const repaired = await normalizeRunParams(request, { model: settings.model, savedMessages })
  if (!repaired.ok) {
    refuseRun(repaired.code, settings.language)
    return
  }
  current?.replace()
  const run = openWindowRun()
  current = run
  // What the run before has said still belongs to it.
  flushToPage()
  const { params } = repaired
  currentEnd = runAgent({ memory: settings.memory ?? '', ...params }, run.io).finally(() => {
    if (current === run) current = null
  })
}

/** A conversation that cannot be read has nothing to repeat. */
async function savedMessages(sessionId: string): Promise<ChatMessage[]> {
  const session = sessionId ? await load(sessionId).catch(() => null) : null
  return session?.messages ?? []
}

function refuseRun(code: string, language: string): void {
  const { nextEn, nextAr, ...text } = RUN_ERROR_TEXT.badParams
  const message = localize(text, language)
  sendToPage({ type: 'error', message, code })
  sendToPage(minimalReport(message, localize({ en: nextEn, ar: nextAr }, language)))
  sendToPage({ type: 'turn_end' })
}

const ACTIONS: ReadonlySet<unknown> = new Set(PERMISSION_DECISION_ACTIONS)

const isDecision = (value: unknown): value is ApprovalDecision =>
  isRecord(value) && typeof value.requestId === 'string' && ACTIONS.has(value.action)
