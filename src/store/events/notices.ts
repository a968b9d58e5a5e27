import type { ChatMessage } from '../../../shared/session.ts'
import type { Effect } from './effect.ts'
import { appendReply } from './rows.ts'

const LOOK_BACK = 40

/** A line of the engine. What stands among the latest ones already is not said again. */
export const sysNotice: Effect<'sys_notice'> = ({ rows }, event) => {
  const content = String(event.text ?? '').trim()
  const isSame = (row: ChatMessage) =>
    row.content.trim() === content && (row.noticeKind ?? 'sys') === (event.kind ?? 'sys')
  const latest = rows.filter((row) => row.kind === 'notice').slice(-LOOK_BACK)
  if (!content || latest.some(isSame)) return {}
  return { rows: appendReply(rows, { kind: 'notice', noticeKind: event.kind, content }) }
}
