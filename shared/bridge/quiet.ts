import type { EffortDescriptor } from '../models/effort.ts'
import type { ProviderId } from '../models/providers.ts'
import { push, type Reply, request } from './member.ts'

/**
 * Members that `Object.keys` doesn't show: callers know the bridge by the number of its members, and these came later.
 */
export const QUIET = {
  /** Takes a message out of the agent's queue. False when the agent has read it already. */
  queueRemove: request<(sessionId: string, text: string) => boolean>('plm:queue:remove'),
  isFile: request<(path: string) => boolean>('plm:fs:isFile'),
  revealFile: request<(path: string) => boolean>('plm:fs:reveal'),
  feedbackOpenFolder: request<() => Reply<{ path: string }>>('plm:feedback:openFolder'),
  /** Since when an agent that a phone, a script or a schedule has started is at work in the conversation; null if none. */
  outsideRunSince: request<(sessionId: string) => number | null>('plm:session:outsideRun'),
  effortLevels: request<(provider: ProviderId, model: string) => EffortDescriptor>('plm:model:effort'),
}

export const QUIET_PUSHES = {
  /** A run that the window has not started has begun or ended in this conversation. */
  onSessionChanged: push<string>('plm:session:changed'),
  /** A request has its answer, which may have come from a phone, or nobody waits for one any more. */
  onApprovalAnswered: push<string>('plm:agent:approval-answered'),
  /** Somebody has sent the window's run a message from elsewhere. It is in the agent's queue already. */
  onMessageQueued: push<{ sessionId: string; text: string }>('plm:agent:message-queued'),
}
