import type { AgentEvent } from '../../../shared/run/events.ts'

/**
 * Events carry no name of their run. The page therefore remembers whose they are: the run it started last. One that
 * it has ended itself, or whose conversation is no longer open, still sends for a while.
 */
type Source =
  /** Nothing was started yet, or the run is going. */
  | { phase: 'live'; sessionId?: string }
  /** Given up by the page. Its `turn_end` is still to come. */
  | { phase: 'left'; sessionId: string }
  | { phase: 'over' }

let source: Source = { phase: 'live' }

/** The run of this conversation begins; everything that comes from now on is taken for its own. */
export function openGate(sessionId?: string): void {
  source = sessionId === undefined ? { phase: 'live' } : { phase: 'live', sessionId }
}

/** The run is over: only what arrives between runs is let in. */
export function closeGate(): void {
  source = { phase: 'over' }
}

/** The page gives its run up, by a stop or by opening another conversation. */
export function leaveRun(): void {
  if (source.phase === 'live' && source.sessionId !== undefined)
    source = { phase: 'left', sessionId: source.sessionId }
}

/** Whether the event may change the open conversation. */
export function passesGate(event: AgentEvent, openSession: string | undefined): boolean {
  const { phase } = source
  const elsewhere = 'sessionId' in source && source.sessionId !== openSession
  if (event.type === 'turn_end') closeGate()
  return !elsewhere && (phase === 'live' || comesBetweenRuns(event))
}

/** Sent by the wiki, a review, the learned model, an MCP server or an approved plan, whether an agent runs or not. */
function comesBetweenRuns(event: AgentEvent): boolean {
  if (event.type === 'approval_request') return event.kind === 'mcp_elicitation'
  return BETWEEN_RUNS.has(event.type)
}

const BETWEEN_RUNS = new Set<AgentEvent['type']>([
  'wiki_stage',
  'review_findings',
  'dna_updated',
  'task_mode',
])
