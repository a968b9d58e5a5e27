import { QUIET_PUSHES } from '../../../shared/bridge/quiet.ts'
import type { AgentEvent } from '../../../shared/run/events.ts'
import { platform } from '../../platform/index.ts'
import { envInt } from '../../services/env.ts'
import type { LiveRun, Owner } from '../runs/liveRuns.ts'
import { sendToPage } from './pageEvents.ts'

/** The run that the page sees, stops and answers. */
export interface WindowRun {
  run: LiveRun
  /** For a run that another takes the place of: it stops, and the page hears no more of it. */
  replace(): void
}

/** Has a run sent to the page, from its beginning or from now on. */
export function openWindowRun(play: (owner: Owner) => LiveRun): WindowRun {
  let isReplaced = false
  const run = play({
    from: 'window',
    waitMs: Math.max(5000, envInt('VAROVA_DECISION_TIMEOUT_MS', 45_000) || 45_000),
    send(event: AgentEvent) {
      if (!isReplaced) sendToPage(event)
    },
    answered: (requestId) => platform().send(QUIET_PUSHES.onApprovalAnswered, requestId),
  })
  return {
    run,
    replace() {
      isReplaced = true
      run.stop()
    },
  }
}
