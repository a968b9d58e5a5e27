import type { AgentIO, ApprovalDecision } from '../../../shared/run/run.ts'
import { envInt } from '../../services/env.ts'
import { sendToPage } from './pageEvents.ts'

/** One run of the window. All that belongs to it ends with it, so a run that was replaced cannot touch the next. */
export interface WindowRun {
  io: AgentIO
  /** Does nothing when nobody waits for it. */
  answer(decision: ApprovalDecision): void
  /** Stops the run. Whatever it has asked is refused. */
  stop(): void
  /** The same for a run that another takes the place of: the page hears no more of it. */
  replace(): void
}

export function openWindowRun(): WindowRun {
  const controller = new AbortController()
  const waiting = new Map<string, (decision?: ApprovalDecision) => void>()
  let replaced = false

  function settle(requestId: string, decision?: ApprovalDecision): void {
    const resolve = waiting.get(requestId)
    waiting.delete(requestId)
    resolve?.(decision)
  }
  function stop() {
    controller.abort()
    for (const requestId of [...waiting.keys()]) settle(requestId)
  }

  return {
    io: {
      send(event) {
        if (!replaced) sendToPage(event)
      },
      getDecision: (requestId) =>
        new Promise((resolve) => {
          const timer = setTimeout(() => settle(requestId), decisionTimeoutMs())
          waiting.set(requestId, (decision) => {
            clearTimeout(timer)
            resolve(decision)
          })
        }),
      isAborted: () => controller.signal.aborted,
      onFetchSignal: (listen) => listen(controller.signal),
    },
    answer: (decision) => settle(decision.requestId, decision),
    stop,
    replace() {
      replaced = true
      stop()
    },
  }
}

/** How long a question waits for the user. */
const decisionTimeoutMs = () => Math.max(5000, envInt('VAROVA_DECISION_TIMEOUT_MS', 45_000) || 45_000)
