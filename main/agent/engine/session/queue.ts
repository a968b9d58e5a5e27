import { dropOldest } from '../../../services/dropOldest.ts'
import { perSession } from '../../../services/perSession.ts'
import { QUEUE_MSG_PREFIX, STEER_NOTE_PREFIX, SYSTEM_NOTE_PREFIX } from '../../prompts/engineTexts.ts'

/** What waits for the agent: a message for its next turn, a steer for its next tool call, a note of the engine. */
export interface SessionQueueItem {
  kind: 'message' | 'steer' | 'note'
  text: string
}

const MAX_SESSIONS = 200
const PREFIXES = { message: QUEUE_MSG_PREFIX, steer: STEER_NOTE_PREFIX, note: SYSTEM_NOTE_PREFIX } as const

/** No queue in here is empty. */
const queues = perSession<SessionQueueItem[]>()

/** Returns how many items the session then has, as the next two do. */
export const enqueueUserMessage = (sessionId: string, text: string): number =>
  enqueue(sessionId, { kind: 'message', text })

export const steer = (sessionId: string, text: string): number => enqueue(sessionId, { kind: 'steer', text })

export const enqueueSystemNote = (sessionId: string, text: string): number =>
  enqueue(sessionId, { kind: 'note', text })

export const queueLength = (sessionId: string): number => queues.get(sessionId)?.length ?? 0

/** Takes a message back before the agent has read it. False when it is too late. */
export function withdrawUserMessage(sessionId: string, text: string): boolean {
  const items = queues.get(sessionId) ?? []
  const at = items.findIndex((item) => item.kind === 'message' && item.text === text.trim())
  if (at >= 0) keep(sessionId, items.toSpliced(at, 1))
  return at >= 0
}

/** For a page that begins anew: it finds the messages in their conversations, and sends them with the next run. */
export function forgetUserMessages(): void {
  for (const [sessionId, items] of [...queues])
    keep(
      sessionId,
      items.filter(({ kind }) => kind !== 'message'),
    )
}

/** Takes everything, in the order in which it came. */
export function drainSessionQueue(sessionId: string): SessionQueueItem[] {
  const items = queues.get(sessionId) ?? []
  queues.delete(sessionId)
  return items
}

/** Takes the steers alone. */
export function drainSteers(sessionId: string): SessionQueueItem[] {
  const items = queues.get(sessionId) ?? []
  keep(
    sessionId,
    items.filter((item) => item.kind !== 'steer'),
  )
  return items.filter((item) => item.kind === 'steer')
}

/** The item as the model reads it. */
export const queueItemText = ({ kind, text }: SessionQueueItem): string => PREFIXES[kind] + text

function keep(sessionId: string, items: SessionQueueItem[]): void {
  if (items.length > 0) queues.set(sessionId, items)
  else queues.delete(sessionId)
}

function enqueue(sessionId: string, item: SessionQueueItem): number {
  const text = item.text.trim()
  if (text === '') return queueLength(sessionId)
  const queue = queues.get(sessionId)
  if (queue) return queue.push({ ...item, text })
  queues.set(sessionId, [{ ...item, text }])
  // A note of the engine never costs another session the user's words.
  if (item.kind !== 'note') dropOldest(queues, MAX_SESSIONS)
  return 1
}
