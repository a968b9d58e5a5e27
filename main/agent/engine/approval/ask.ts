import { randomUUID } from 'node:crypto'
import { messageOf } from '../../../../shared/base/messageOf.ts'
import type { ApprovalRequestEvent } from '../../../../shared/run/events.ts'
import type { ApprovalDecision } from '../../../../shared/run/run.ts'
import { logLine } from '../../../services/log/log.ts'
import type { Run } from '../run/run.ts'

/** Puts a card before the user; null when nobody answers it. */
export async function askUser(
  { user, io }: Pick<Run, 'user' | 'io'>,
  card: Omit<ApprovalRequestEvent, 'type' | 'requestId'>,
): Promise<ApprovalDecision | null> {
  const requestId = randomUUID()
  // A subagent may outlive its run, and then there is nobody left to wait for.
  if (!user.emit({ type: 'approval_request', requestId, ...card })) return null
  try {
    const decision = await io.getDecision(requestId)
    // A run that is stopped refuses all its cards at once. That is no answer to any of them.
    return decision?.requestId === requestId ? decision : null
  } catch (error) {
    logLine('warn', 'agent', `"${card.title}" could not be asked: ${messageOf(error)}`)
    return null
  }
}
