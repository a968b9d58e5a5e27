import type { SessionMeta } from '../../../../shared/session.ts'

export type SessionGroup = 'today' | 'yesterday' | 'week' | 'earlier'

/** The groups of the list with their titles. A group keeps its number, whichever others are shown. */
export const SESSION_GROUPS: readonly { group: SessionGroup; no: string; title: string }[] = [
  { group: 'today', no: '01', title: 'sess.today' },
  { group: 'yesterday', no: '02', title: 'sess.yesterday' },
  { group: 'week', no: '03', title: 'sess.earlierWeek' },
  { group: 'earlier', no: '04', title: 'sess.earlier' },
]

const WEEK_MS = 7 * 24 * 60 * 60 * 1000

/** By the days of the calendar here, then by the length of a week. */
export function sessionGroupOf(time: number, now = Date.now()): SessionGroup {
  const today = new Date(now).setHours(0, 0, 0, 0)
  if (time >= today) return 'today'
  // A day before may have had 23 or 25 hours.
  if (time >= new Date(today - 1).setHours(0, 0, 0, 0)) return 'yesterday'
  return time >= now - WEEK_MS ? 'week' : 'earlier'
}

export type SessionState = 'run' | 'idle' | 'done' | 'empty'

/** `open` is the conversation that the chat shows. */
export function sessionStateOf(
  { id, messageCount }: SessionMeta,
  open: string | undefined,
  running: boolean,
): SessionState {
  if (id === open) return running ? 'run' : 'idle'
  return messageCount > 0 ? 'done' : 'empty'
}
