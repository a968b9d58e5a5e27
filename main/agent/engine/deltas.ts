import type { AgentEvent, EventOf } from '../../../shared/run/events.ts'
import { deltaFlushIntervalMs } from './runLimits.ts'

const MAX_PENDING_CHARS = 200

/**
 * A model speaks in tiny pieces. They are gathered for a moment and sent as few events, in the order in which they
 * came. Any other event sends them first, so nothing ever overtakes the words before it.
 */
export class DeltaBatcher {
  /** Neighbours are never of one type. */
  private readonly pending: (EventOf<'text_delta'> | EventOf<'think_delta'>)[] = []
  private pendingChars = 0
  private timer: NodeJS.Timeout | null = null

  constructor(private readonly emit: (event: AgentEvent) => void) {}

  /** Throws what the sink throws for this event. */
  send(event: AgentEvent): void {
    if (event.type === 'text_delta' || event.type === 'think_delta') this.add(event.type, event.text)
    else {
      this.flushNow()
      this.emit(event)
    }
  }

  flushNow(): void {
    if (this.timer) clearTimeout(this.timer)
    this.timer = null
    this.pendingChars = 0
    for (let next = this.pending.shift(); next; next = this.pending.shift()) {
      try {
        this.emit(next)
      } catch {
        // A sink that refuses these words may take the next.
      }
    }
  }

  private add(type: 'text_delta' | 'think_delta', text: string): void {
    if (text === '') return
    const last = this.pending.at(-1)
    if (last?.type === type) last.text += text
    else this.pending.push({ type, text })
    this.pendingChars += text.length
    if (this.pendingChars >= MAX_PENDING_CHARS) this.flushNow()
    else this.timer ??= setTimeout(() => this.flushNow(), deltaFlushIntervalMs()).unref()
  }
}
