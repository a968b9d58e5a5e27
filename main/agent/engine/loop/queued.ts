import { oneLine } from '../../../../shared/base/text.ts'
import type { Run } from '../run/run.ts'
import { emitGoalProgress } from '../session/goals.ts'
import {
  drainSessionQueue,
  drainSteers,
  queueItemText,
  queueLength,
  type SessionQueueItem,
} from '../session/queue.ts'
import { type Loop, say } from './loopState.ts'

/** Hands the model what was sent since its last turn. */
export function deliverQueue(run: Run, loop: Loop): void {
  for (const text of takeQueue(run)) say(loop, { role: 'user', text })
  emitGoalProgress(run.params.sessionId, (event) => run.sink.emit(event))
}

/** All that waits, as the model reads it. The page shows a steer only when it is told that the model has it. */
export function takeQueue(run: Run): string[] {
  const { params, sink } = run
  const items = drainSessionQueue(params.sessionId)
  for (const { kind, text } of items) if (kind === 'steer') sink.emit({ type: 'steer_injected', text })
  if (items.length > 0) sink.emit({ type: 'queued_count', n: 0 })
  return items.map((item) => textFor(run, item))
}

/** Hands the model what cannot wait for its next turn. */
export function deliverSteers(run: Run, loop: Loop): void {
  const { params, sink } = run
  const steers = drainSteers(params.sessionId)
  for (const steer of steers) {
    say(loop, { role: 'user', text: textFor(run, steer) })
    sink.emit({ type: 'steer_injected', text: steer.text })
    const said = oneLine(steer.text, 120)
    sink.notice('sys', { en: `\n[steered: ${said}]\n`, ar: `وصل التوجيه إلى الوكيل: ${said}` })
  }
  if (steers.length > 0) sink.emit({ type: 'queued_count', n: queueLength(params.sessionId) })
}

function textFor({ typed }: Run, item: SessionQueueItem): string {
  const text = queueItemText(item)
  if (item.kind !== 'note') typed.set(text, item.text)
  return text
}
