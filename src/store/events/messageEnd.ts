import { stripGoalMarker } from '../../../shared/run/goalMarker.ts'
import { isPrompt } from '../../../shared/run/rows.ts'
import type { UsageRecord } from '../../../shared/run/usage.ts'
import type { ChatMessage } from '../../../shared/session.ts'
import { addUsage, runUsageFromEvent } from '../../lib/usage.ts'
import { withUsage } from '../conversation/usageLog.ts'
import type { Effect } from './effect.ts'
import { appendReply, type Rows } from './rows.ts'

/** The reply is complete. What the run has used goes to it, to the conversation and to the daily log. */
export const messageEnd: Effect<'message_end'> = ({ rows, store, run }, { usage, thinkMs = Number.NaN }) => {
  const used = usage && runUsageFromEvent(usage)
  const reply = replyOf(rows, run.replyId)
  run.replyId = undefined
  const closed = rows.map((row) =>
    row === reply
      ? {
          ...row,
          streaming: false,
          content: stripGoalMarker(row.content),
          ...(used && { usage: used }),
          ...(thinkMs >= 0 && { thinkMs }),
        }
      : row,
  )
  if (!used) return { rows: closed, state: { liveStreamChars: 0 } }

  const tokens = used.inputTokens + used.outputTokens
  const { settings } = store
  return {
    rows: reply || (tokens <= 0 && used.costUsd <= 0) ? closed : attachUsage(closed, used),
    state: {
      liveStreamChars: 0,
      sessionUsage: addUsage(store.sessionUsage, used),
      lastTurnUsage: usage,
      settings: { ...settings, usageLog: withUsage(settings, { tokens, costUsd: used.costUsd }) },
    },
    after: ({ scheduleUsageSave }) => scheduleUsageSave(),
  }
}

const replyOf = (rows: Rows, id: string | undefined): ChatMessage | undefined =>
  rows.findLast((row) => row.id === id) ??
  rows.findLast((row) => row.role === 'assistant' && row.streaming === true)

/**
 * A run may end without a word. Its usage then goes to the newest row of its own turn that can hold it, or gets a row
 * for itself: what an earlier answer has cost stays with that answer.
 */
function attachUsage(rows: Rows, usage: UsageRecord): Rows {
  const turn = rows.findLastIndex(isPrompt)
  const newest = (fits: (row: ChatMessage) => boolean) =>
    rows.findLastIndex((row, at) => at > turn && !row.usage && fits(row))
  const reply = newest((row) => row.role === 'assistant' && (row.kind ?? 'text') === 'text')
  const at = reply >= 0 ? reply : newest((row) => row.kind === 'tool_call')
  const row = rows[at]
  return row ? rows.with(at, { ...row, usage }) : appendReply(rows, { content: '', usage })
}
