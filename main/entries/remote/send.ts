import { messageOf } from '../../../shared/base/messageOf.ts'
import { trimmedText } from '../../../shared/base/text.ts'
import { liveRuns } from '../runs/liveRuns.ts'
import { sendToRun, startOutsideRun } from '../runs/start.ts'
import { followed } from './mirror.ts'

/** What somebody writes on a phone: for the agent that they see at work, else the task of a new one. */
export async function sendFromPhone({
  text: written,
}: Readonly<Record<string, unknown>>): Promise<{ status: number; body: object }> {
  const text = trimmedText(written)
  if (!text) return reply({ ok: false, error: 'text is required' })
  try {
    const run = followed()?.run
    if (run && liveRuns().includes(run)) return reply({ ok: true, queued: true, n: sendToRun(run, text) })
    const { id } = startOutsideRun(text, run?.workspace)
    return reply({ ok: true, started: true, runId: id })
  } catch (error) {
    return reply({ ok: false, error: messageOf(error) })
  }
}

/** The phone reads in the answer itself whether it was taken. */
const reply = (body: object) => ({ status: 200, body })
