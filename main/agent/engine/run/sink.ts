import { messageOf } from '../../../../shared/base/messageOf.ts'
import type { AgentEvent, AgentEventType } from '../../../../shared/run/events.ts'
import type { FailureCode } from '../../../../shared/run/failures.ts'
import type { AgentIO } from '../../../../shared/run/run.ts'
import { type Bilingual, localize } from '../../../../shared/run/vocabulary.ts'
import { logOnce } from '../../../services/log/logOnce.ts'
import { DeltaBatcher } from '../deltas.ts'

/** The one way out of a run. Nothing here throws, whatever the caller's own sink does. */
export interface RunSink {
  /** Whether the event was delivered. Pending text always goes first. */
  emit(event: AgentEvent): boolean
  /** A line for the user; each kind and text once a run. Never part of the conversation. */
  notice(kind: string, text: string | Bilingual): void
  /** The run's one error row; later ones are dropped. */
  sendError(message: string, code: FailureCode): void
  /** What the error row said; null when there was none. */
  readonly errorText: string | null
  /** Sends the text that is still held back. */
  flush(): void
  /** After this only `turn_end` and `dna_updated` get out. */
  close(): void
}

const LATE_EVENTS: ReadonlySet<AgentEventType> = new Set(['turn_end', 'dna_updated'])

/** `language` is the one that the user reads. */
export function createRunSink(io: Pick<AgentIO, 'send'>, language = 'en'): RunSink {
  const told = new Set<string>()
  let errorText: string | null = null
  let closed = false
  const isDropped = (event: AgentEvent) => closed && !LATE_EVENTS.has(event.type)
  // Asked again behind the batcher: text may still have been waiting there when the sink closed.
  const batcher = new DeltaBatcher((event) => {
    if (isDropped(event)) return
    try {
      io.send(event)
    } catch (error) {
      logOnce('warn', 'agent', `an event was not delivered: ${messageOf(error)}`)
      throw error
    }
  })

  function emit(event: AgentEvent): boolean {
    if (isDropped(event)) return false
    try {
      batcher.send(event)
      return true
    } catch {
      // A caller that no longer listens must not end the run.
      return false
    }
  }

  return {
    emit,
    notice(kind, said) {
      const { en, ar } = typeof said === 'string' ? { en: said, ar: said } : said
      const key = `${kind}::${en.trim()}`
      if (told.has(key)) return
      told.add(key)
      emit({ type: 'sys_notice', kind, text: localize({ en, ar }, language) })
    },
    sendError(message, code) {
      if (errorText !== null || closed) return
      errorText = message
      emit({ type: 'error', message, code })
    },
    get errorText() {
      return errorText
    },
    flush: () => batcher.flushNow(),
    close() {
      closed = true
    },
  }
}
