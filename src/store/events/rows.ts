import { isSentIntoRun } from '../../../shared/run/rows.ts'
import type { ChatMessage, SessionRecord } from '../../../shared/session.ts'
import { newId } from '../../lib/newId.ts'

/** The rows of a conversation. A change gives a new list with new rows in it. */
export type Rows = ChatMessage[]

const isStreamingReply = (row: ChatMessage): boolean =>
  row.role === 'assistant' && row.kind === 'text' && row.streaming === true

/** What may stand between two pieces of one reply, besides what was sent into the run. */
const interruptsNoText = (row: ChatMessage): boolean =>
  row.role === 'assistant' && (row.kind === 'notice' || row.model === 'compaction' || row.model === 'sys')

/** Text goes on in the reply that is being streamed, or begins a new one. `model` is who speaks. */
export function appendTextDelta(rows: Rows, text: string, model: string): Rows {
  const at = rows.findLastIndex(
    (row) => isStreamingReply(row) || !(isSentIntoRun(row) || interruptsNoText(row)),
  )
  return growReply(rows, at, (reply) => ({ content: reply.content + text }), model)
}

/** The same for reasoning; here a notice does begin a new reply. */
export function appendThinkDelta(rows: Rows, thinking: string, model: string): Rows {
  const at = rows.findLastIndex((row) => !isSentIntoRun(row))
  return growReply(rows, at, (reply) => ({ thinking: (reply.thinking ?? '') + thinking }), model)
}

function growReply(
  rows: Rows,
  at: number,
  grown: (reply: ChatMessage) => Partial<ChatMessage>,
  model: string,
): Rows {
  const reply = rows[at]
  if (reply && isStreamingReply(reply)) return rows.with(at, { ...reply, ...grown(reply) })
  const fresh = replyRow({ content: '', streaming: true, model })
  // Nothing finds its way back to an earlier reply.
  return [...endStreaming(rows), { ...fresh, ...grown(fresh) }]
}

const replyRow = (row: Partial<ChatMessage> & { content: string }): ChatMessage => ({
  id: newId(),
  role: 'assistant',
  from: 'engine',
  kind: 'text',
  timestamp: Date.now(),
  ...row,
})

/** A row that the page writes for the agent: a card, a note, a holder of figures. */
export const appendReply = (rows: Rows, row: Partial<ChatMessage> & { content: string }): Rows => [
  ...rows,
  replyRow(row),
]

export const appendUserRow = (rows: Rows, row: Partial<ChatMessage> & { content: string }): Rows => [
  ...rows,
  { id: newId(), role: 'user', from: 'user', kind: 'text', timestamp: Date.now(), ...row },
]

export const toolRow = (row: Partial<ChatMessage> & { content: string }): ChatMessage => ({
  id: newId(),
  role: 'tool',
  from: 'engine',
  timestamp: Date.now(),
  ...row,
})

const ended = (row: ChatMessage): ChatMessage => (row.streaming ? { ...row, streaming: false } : row)

/** Nothing more comes to any reply. */
export const endStreaming = (rows: Rows): Rows => (rows.some((row) => row.streaming) ? rows.map(ended) : rows)

/** The reply above what was sent into the run is finished, so that what is added now stands below it. */
export const closeTrailingStream = (rows: Rows): Rows =>
  endRow(
    rows,
    rows.findLastIndex((row) => !isSentIntoRun(row)),
  )

/** Ends the newest row, if that one is being streamed. */
export const endLastRow = (rows: Rows): Rows => endRow(rows, rows.length - 1)

function endRow(rows: Rows, at: number): Rows {
  const row = rows[at]
  return row?.streaming ? rows.with(at, ended(row)) : rows
}

/** The conversation with these rows, for the store. An unchanged one stays the same object, and is not saved again. */
export const withRows = (session: SessionRecord | null, messages: Rows): { session?: SessionRecord } =>
  session && session.messages !== messages ? { session: { ...session, messages } } : {}
