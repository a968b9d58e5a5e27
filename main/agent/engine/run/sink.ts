import type { AgentEvent } from '../../../../shared/agentEvents.ts'

/** The one way out of a run. Nothing here throws, whatever the caller's own sink does. */
export interface RunSink {
  /** Whether the event was delivered. Pending text always goes first. */
  emit(event: AgentEvent): boolean
  /** A line for the user; each kind and text once a run. Never part of the conversation. */
  notice(kind: string, text: string): void
  /** The run's one error row; later ones are dropped. */
  sendError(message: string): void
  /** What the error row said; null when there was none. */
  readonly errorText: string | null
  /** Sends the text that is still held back. */
  flush(): void
  /** After this only `turn_end` and `dna_updated` get out. */
  close(): void
  readonly closed: boolean
}
