import { isPrompt } from '../../../../shared/run/rows.ts'
import type { ChatMessage } from '../../../../shared/session.ts'
import type { RunPhase } from '../../../lib/run/phases.ts'
import { groupBands } from '../bands/bands.ts'
import { type RowKind, rowKind } from './rowKind.ts'

/** A band with the rows that are drawn in it. */
export interface BandRows {
  id: string
  phase: RunPhase
  user: boolean
  rows: ChatMessage[]
  startAt: number
  endAt: number
}

/** The bands of these rows. What draws nothing, or stands in the card of its call, is left out. */
export function transcriptBands(mounted: readonly ChatMessage[]): BandRows[] {
  const calls = new Set(mounted.map((row) => (row.kind === 'tool_call' ? row.toolCallId : undefined)))
  const shown = mounted.filter((row) => rowKind(row) !== 'hidden' && !isOvertaken(row, mounted.at(-1)))
  const byId = new Map(shown.map((row) => [row.id, row]))
  return groupBands(shown).flatMap(({ phase, user, ids }) => {
    const all = ids.flatMap((id) => byId.get(id) ?? [])
    const rows = all.filter((row) => row.kind !== 'tool_result' || !calls.has(row.toolCallId))
    const [first] = rows
    if (!first) return []
    const endAt = all.at(-1)?.timestamp ?? first.timestamp
    return [{ id: first.id, phase, user, rows, startAt: first.timestamp, endAt }]
  })
}

/** "Starting…" has said all it has to say once something follows. */
const isOvertaken = (row: ChatMessage, last: ChatMessage | undefined): boolean =>
  row.noticeKind === 'run_start' && row !== last

/** So many rows may come before the oldest of those on show are let go. */
const SURPLUS = 50

/**
 * How many rows are left out above those on show. `before`: how many were until now; `surplus`: how many there are
 * beyond those that shall show. Nothing goes while someone reads further up, and never one by one: the first band
 * would be drawn anew with every row.
 */
export function firstMounted(before: number | undefined, surplus: number, isFollowing: boolean): number {
  const wanted = Math.max(0, surplus)
  if (before === undefined || before > wanted) return wanted
  return isFollowing && wanted - before >= SURPLUS ? wanted : before
}

/** Results by the id of their call, over the whole conversation: a call may be shown without its result's row. */
export const resultsByCall = (rows: readonly ChatMessage[]): Map<string, ChatMessage> =>
  new Map(
    rows.flatMap((row) => (row.kind === 'tool_result' && row.toolCallId ? [[row.toolCallId, row]] : [])),
  )

/** The reply that can be asked for again: the last one on show, as long as there is a message to send again. */
export const retryableRow = (rows: readonly ChatMessage[]): string | undefined =>
  rows.some(isPrompt) ? rows.findLast((row) => rowKind(row) === 'reply')?.id : undefined

/** The message that started the last turn. What was typed during a run started none. */
export const lastPrompt = (rows: readonly ChatMessage[]): ChatMessage | undefined => rows.findLast(isPrompt)

/** What may stand before the agent's part of a turn: the engine speaks for itself there. */
const NOT_THE_AGENT = new Set<RowKind>(['user', 'summary', 'notice', 'hidden'])

/** The replies that begin the agent's part of a turn. */
export function turnStarts(rows: readonly ChatMessage[]): Set<string> {
  const starts = new Set<string>()
  let isOpen = true
  for (const row of rows) {
    const kind = rowKind(row)
    if (kind === 'user') isOpen = true
    else if (kind === 'reply' && isOpen) starts.add(row.id)
    if (!NOT_THE_AGENT.has(kind)) isOpen = false
  }
  return starts
}

/** How far the newest row has been read. */
export interface SeenMark {
  id: string
  text: string
  thinking: string
}

export const seenMark = (row: ChatMessage | undefined): SeenMark | null =>
  row ? { id: row.id, text: row.content, thinking: row.thinking ?? '' } : null

/** What has come since: one for another row, else the new lines of the same one. */
export function unseenLines(seen: SeenMark | null, now: SeenMark | null): number {
  if (!now) return 0
  if (seen?.id !== now.id) return 1
  const breaks = (text: string, from: number) => text.slice(from).split('\n').length - 1
  return breaks(now.text, seen.text.length) + breaks(now.thinking, seen.thinking.length)
}
