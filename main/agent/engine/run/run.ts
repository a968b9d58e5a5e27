import type { McpServerWithTools } from '../../../../shared/mcp.ts'
import type { ProviderCredentials } from '../../../../shared/models/info.ts'
import type { CommandResult, TaskReport } from '../../../../shared/run/events.ts'
import type { AgentIO, AgentRunParams } from '../../../../shared/run/run.ts'
import type { PermissionMode, TaskMode } from '../../../../shared/run/vocabulary.ts'
import type { AppSettings } from '../../../../shared/settings/settings.ts'
import type { RunGates } from '../../gates/runGates.ts'
import type { HookConfig } from '../hooks/config.ts'
import type { RunJournal } from '../records/journal.ts'
import type { TraceRecorder } from '../records/trace.ts'
import { getPermissionOverride } from '../session/modes.ts'
import type { AgentTuning } from '../tuning.ts'
import type { RunSink } from './sink.ts'
import type { RunUsageTotals } from './usage.ts'

/**
 * One run of the agent, from the request to the last event: everything that its steps share. It is made at the head of
 * the run and handed on as the first argument. A silent pass works with a copy that has its own audience and counts.
 */
export interface Run {
  /** As they were given, but for a command file: there its text stands in place of what the user has typed. */
  params: AgentRunParams
  readonly io: AgentIO
  /** Whoever hears the conversation: the user, or the one who started a silent pass. */
  readonly sink: RunSink
  /** The user, also from a silent pass: for questions, and for what they must know whoever works. */
  readonly user: RunSink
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
  readonly trace: Pick<TraceRecorder, 'step' | 'finish'>
  /** Opens with the first pass; writes nothing before. */
  journal: RunJournal | null
  /** The user's commands around the steps of a run, as they were when it began. */
  hooks: HookConfig
  /** Grows while slow servers answer. */
  readonly mcpServers: McpServerWithTools[]
  /** What the user has typed, by the text that the model was given for it, where that is another one. */
  readonly typed: Map<string, string>
  readonly startedAt: number
  /** When the first pass of the loop began; 0 before. */
  loopStartedAt: number
  readonly evidence: RunEvidence
  readonly counters: RunCounters
  readonly flags: RunFlags
  readonly budget: TaskBudget
  /** What tests the project, null for nothing. It is looked for when it is first asked for, once a run. */
  testCommand?: string | null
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
  /** The slugs of those that were loaded. */
  readonly skillsUsed: Set<string>
  todos: { text: string; done: boolean }[]
}

/** Counted over all passes of the run but the silent ones, which count for themselves. */
export interface RunCounters {
  toolCalls: number
  toolFailures: number
  lastToolCallOk: boolean | null
  /** Commands whose tests have failed. That is no failure of the run once they pass. */
  redTests: string[]
  /** Calls that have written a file. */
  writes: number
  /** How often the model was told that what it claims is not so. */
  integrityNotes: number
  /** How often the model was asked for an answer that it had left out. */
  missingAnswerNotes: number
}

/** What the user has said to the cost of the task. A silent pass has a budget of its own. */
export interface TaskBudget {
  /** The limit once the user has raised it; 0 while that of the settings holds. */
  raisedUsd: number
  warned: boolean
  /** The user did not want to go on: the model may only sum up. */
  refused: boolean
}

export interface RunFlags {
  /** A write was approved: the run may have changed files. */
  wrote: boolean
  planSubmitted: boolean
  /** The project's own check has failed, also where a later round has mended it. */
  verifyFailed: boolean
  /** The user has turned a command down: the first one of a run is remembered. */
  denied: boolean
  /** The model takes the goal of the session for met. */
  goalMet: boolean
  /** The agent was told to forget something, which the conversation still holds. */
  forgot: boolean
}

/** What every run begins with. */
export const freshRecords = () => ({
  hooks: {},
  journal: null,
  mcpServers: [],
  typed: new Map<string, string>(),
  startedAt: Date.now(),
  loopStartedAt: 0,
  evidence: {
    touchedFiles: new Set<string>(),
    commandsRun: [],
    toolUsage: new Map(),
    skillsUsed: new Set<string>(),
    todos: [],
  },
  counters: {
    toolCalls: 0,
    toolFailures: 0,
    lastToolCallOk: null,
    redTests: [],
    writes: 0,
    integrityNotes: 0,
    missingAnswerNotes: 0,
  },
  flags: {
    wrote: false,
    planSubmitted: false,
    verifyFailed: false,
    denied: false,
    goalMet: false,
    forgot: false,
  },
  budget: { raisedUsd: 0, warned: false, refused: false },
  checkpoint: null,
  usage: null,
  thinking: { started: 0, ended: 0 },
  lastText: '',
  end: { outcome: null, turnEnded: false },
})

/** The permission mode in force now: a plan may have been approved since the run began. */
export const currentMode = (run: Run): PermissionMode =>
  getPermissionOverride(run.params.sessionId) ?? run.mode

/** Whether the caller has stopped the run, by its signal or by its word. */
export function isAborted(run: Pick<Run, 'signal' | 'io'>): boolean {
  return run.signal.aborted || run.io.isAborted()
}
