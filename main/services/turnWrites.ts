import { resolve } from 'node:path'

const MAX_SESSIONS = 64
const MAX_PATHS = 512

/** A turn has no end that a tool could see: what was written within this time belongs to the current one. */
const TURN_MS = 20 * 60_000

interface SessionWrites {
  paths: Set<string>
  lastAt: number
}

/** By session; the one written last stands at the end. */
const writes = new Map<string, SessionWrites>()

/** Every tool calls it after it has written a file. */
export function noteTurnFileWrite(path: string, sessionId: string): void {
  const session = sessionId || 'default'
  const paths = writes.get(session)?.paths ?? new Set()
  writes.delete(session)
  writes.set(session, { paths, lastAt: Date.now() })
  paths.add(resolve(path))
  dropFirstAbove(paths, MAX_PATHS)
  dropFirstAbove(writes, MAX_SESSIONS)
}

/** Whether the session's current turn has written any file. */
export function turnWroteFiles(sessionId: string): boolean {
  const session = writes.get(sessionId || 'default')
  return session !== undefined && Date.now() - session.lastAt <= TURN_MS
}

function dropFirstAbove(entries: Map<string, unknown> | Set<string>, limit: number): void {
  const [first] = entries.keys()
  if (entries.size > limit && first !== undefined) entries.delete(first)
}
