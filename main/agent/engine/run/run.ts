import type { McpServerWithTools } from '../../../../shared/mcp.ts'
import type { ProviderCredentials } from '../../../../shared/models/info.ts'
import type { CommandResult, TaskReport } from '../../../../shared/run/events.ts'
import type { AgentIO, AgentRunParams } from '../../../../shared/run/run.ts'
import type { PermissionMode, TaskMode } from '../../../../shared/run/vocabulary.ts'
import type { AppSettings } from '../../../../shared/settings/settings.ts'
import type { RunGates } from '../../gates/runGates.ts'
import type { AgentTuning } from '../context/longRun.ts'
import type { RunJournal } from '../records/journal.ts'
import type { TraceRecorder } from '../records/trace.ts'
import { getPermissionOverride } from '../session/modes.ts'
import type { RunSink } from './sink.ts'
import type { RunUsageTotals } from './usage.ts'

/**
 * One run of the agent, from the request to the last event: everything that its steps share. There is one of
 * it, made at the head of the run and handed on as the first argument.
 */
export interface Run {
  readonly params: AgentRunParams
  readonly io: AgentIO
  readonly sink: RunSink
  readonly workspace: string
  /** The settings as they were when the run began: every decision of the run reads these. */
  readonly settings: Readonly<AppSettings>
  /** The user's agent settings with the limits of this run laid over them. */
  readonly tuning: AgentTuning
  /** The permission mode at the start. `currentMode(run)` knows of a plan approved meanwhile. */
  readonly mode: PermissionMode
  readonly taskMode: TaskMode
  /** Fires when the caller stops the run. `isAborted(run)` asks the sink as well. */
  readonly signal: AbortSignal
  /** The key and address of the run's own provider, and of no other. */
  creds: ProviderCredentials
  readonly gates: RunGates
  readonly trace: TraceRecorder
  /** Opens with the first pass; writes nothing before. */
  journal: RunJournal | null
  /** Grows while slow servers answer. */
  readonly mcpServers: McpServerWithTools[]
  readonly startedAt: number
  /** When the first pass of the loop began; 0 before. */
  loopStartedAt: number
  readonly evidence: RunEvidence
  readonly counters: RunCounters
  readonly flags: RunFlags
  /** The one that is made before the first write; null until then. */
  checkpoint: Promise<void> | null
  /** Totals of all passes so far; null until the first has ended. */
  usage: RunUsageTotals | null
  /** When the model began to reason, and when its first text came; 0 for never. */
  readonly thinking: { started: number; ended: number }
  /** The final text of the last pass, also where the run fails after it. */
  lastText: string
  readonly end: RunEnd
}

/** How far the end of a run has come. Each of its steps happens once. */
export interface RunEnd {
  /** Of the report; set as soon as one is on its way. */
  outcome: TaskReport['outcome'] | null
  turnEnded: boolean
}

/** What the run has done, for its report. */
export interface RunEvidence {
  /** Relative to the workspace where they lie inside it, in the order of their first change. */
  readonly touchedFiles: Set<string>
  readonly commandsRun: CommandResult[]
  readonly toolUsage: Map<string, { ok: number; fail: number }>
  todos: { text: string; done: boolean }[]
}

/** Counted over all passes of the run. Subagents leave them alone. */
export interface RunCounters {
  toolCalls: number
  toolFailures: number
  lastToolCallOk: boolean | null
}

export interface RunFlags {
  /** A write was approved: the run may have changed files. */
  wrote: boolean
  planSubmitted: boolean
}

/** The permission mode in force now: a plan may have been approved since the run began. */
export const currentMode = (run: Run): PermissionMode =>
  getPermissionOverride(run.params.sessionId) ?? run.mode

/** Whether the caller has stopped the run, by its signal or by its word. */
export function isAborted(run: Pick<Run, 'signal' | 'io'>): boolean {
  return run.signal.aborted || run.io.isAborted()
}
