import { dropOldest } from './dropOldest.ts'
import { perSession } from './perSession.ts'

const MAX_SESSIONS = 64

/** A turn has no end that a tool could see: what was written within this time belongs to the current one. */
const TURN_MS = 20 * 60_000

/** When each session has written last. The one that did so latest stands at the end. */
const lastWrites = perSession<number>()

/** Every tool calls it after it has written a file. */
export function noteTurnFileWrite(sessionId: string): void {
  lastWrites.delete(sessionId)
  lastWrites.set(sessionId, Date.now())
  dropOldest(lastWrites, MAX_SESSIONS)
}

/** Whether the session's current turn has written any file. */
export function turnWroteFiles(sessionId: string): boolean {
  return Date.now() - (lastWrites.get(sessionId) ?? Number.NEGATIVE_INFINITY) <= TURN_MS
}
