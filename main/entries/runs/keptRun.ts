import type { Joined } from '../../../shared/bridge/agent.ts'
import type { AgentRunParams } from '../../../shared/run/run.ts'
import { enqueueUserMessage } from '../../agent/engine/session/queue.ts'
import { type Kept, keepConversation } from './keep.ts'
import { type LiveRun, type Owner, playRun } from './liveRuns.ts'
import { openTranscript, type Transcript } from './transcript.ts'

/** The runs at work whose conversations are written here, by their conversations. */
const kept = new Map<string, { run: LiveRun; transcript: Transcript; keeping: Kept }>()

/** A run without a window: its conversation stands in the list as every other. */
export function playKeptRun(
  params: AgentRunParams,
  title: string,
  { from, waitMs }: Pick<Owner, 'from' | 'waitMs'>,
): LiveRun {
  const { sessionId, workspace, messages, model } = params
  const transcript = openTranscript(messages)
  const heading = {
    id: sessionId,
    title,
    createdAt: Date.now(),
    ...(workspace && { workspace }),
    model: `${model.provider}/${model.model}`,
  }
  const keeping = keepConversation(heading, transcript)
  const run = playRun(params, title, {
    from,
    waitMs,
    send(event) {
      transcript.take(event)
      keeping.changed()
    },
    ended() {
      if (run.wasStopped) transcript.keepSaid()
      if (kept.get(sessionId)?.run === run) kept.delete(sessionId)
      return keeping.end()
    },
  })
  kept.set(sessionId, { run, transcript, keeping })
  return run
}

/**
 * Gives a run of this conversation to the window, where the user writes on in it: a second agent would work in the same
 * folder. Null when none is at work. The window writes the conversation from now on; it begins with these rows.
 */
export function takeOver(sessionId: string, owner: Owner): (Joined & { run: LiveRun }) | null {
  const found = kept.get(sessionId)
  if (!found) return null
  const { run, transcript, keeping } = found
  kept.delete(sessionId)
  run.handOver(owner)
  const read = transcript.rows.length
  transcript.keepSaid()
  void keeping.end()
  const rows = [...transcript.rows]
  return { run, startedAt: run.startedAt, rows, unread: rows.slice(read).map(({ id }) => id) }
}

/** Puts a message into the queue of a run, and into its conversation. Returns how many wait there then. */
export function sendInto({ sessionId }: LiveRun, text: string): number {
  const found = kept.get(sessionId)
  found?.transcript.say(text)
  found?.keeping.changed()
  return enqueueUserMessage(sessionId, text)
}
