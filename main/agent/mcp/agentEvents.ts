import { PUSHES } from '../../../shared/bridge/pushes.ts'
import { QUIET_PUSHES } from '../../../shared/bridge/quiet.ts'
import type { AgentEvent } from '../../../shared/run/events.ts'
import { platform } from '../../platform/index.ts'

/** Whoever tells the page of the agent's work; the page itself until somebody does. */
let sink: ((event: AgentEvent) => void) | undefined

export function setAgentEventSink(next: (event: AgentEvent) => void): void {
  sink = next
}

/** Tells the user something that belongs to no run. Never fails. */
export function emitAgentEvent(event: AgentEvent): void {
  for (const tell of [sink, sendToWindow]) {
    try {
      if (!tell) continue
      tell(event)
      return
    } catch {
      // The next one may still reach the user.
    }
  }
}

/** Takes a request off the page: an answer would come too late. Never fails. */
export function withdrawRequest(requestId: string): void {
  try {
    platform().send(QUIET_PUSHES.onApprovalAnswered, requestId)
  } catch {
    // The window is closing.
  }
}

const sendToWindow = (event: AgentEvent): void => platform().send(PUSHES.onAgentEvent, event)
