import type { ChatMessage } from '../../../shared/session.ts'
import type { Effect } from './effect.ts'
import { appendReply } from './rows.ts'

const LOOK_BACK = 40

/** Of a call that is made again and again: one row tells the latest, and counts. */
const COUNTED = new Set(['retry', 'server_error'])

/** A line of the engine. What stands among the latest ones already is not said again. */
export const sysNotice: Effect<'sys_notice'> = ({ rows }, event) => {
  const content = String(event.text ?? '').trim()
  const isSame = (row: ChatMessage) =>
    row.content.trim() === content && (row.noticeKind ?? 'sys') === (event.kind ?? 'sys')
  const latest = rows.filter((row) => row.kind === 'notice').slice(-LOOK_BACK)
  if (!content) return {}
  if (COUNTED.has(event.kind)) {
    // What has happened since the agent last did something.
    const since = rows.findLastIndex((row) => row.kind !== 'notice')
    const at = rows.findLastIndex((row) => row.noticeKind === event.kind)
    const counted = at > since ? rows[at] : undefined
    if (counted) return { rows: rows.with(at, { ...counted, content, times: (counted.times ?? 1) + 1 }) }
  }
  if (latest.some(isSame)) return {}
  return { rows: appendReply(rows, { kind: 'notice', noticeKind: event.kind, content }) }
}
