import type { TodoItem } from '../session.ts'
import type { FailureCode } from './failures.ts'
import type { KeptTurn } from './kept.ts'
import type { SubagentToolCall } from './subagents.ts'
import type { RunUsage } from './usage.ts'
import type { TaskMode } from './vocabulary.ts'

/**
 * The stream of a run. Field names and values are a wire format: the page, the phone and the callers of the
 * control API read them as they stand here.
 */
export type AgentEvent =
  | StreamEvent
  | ToolEvent
  | StateEvent
  | SubagentEvent
  | VerificationEvent
  | { type: 'wiki_stage'; stage: string; detail: string }

export type AgentEventType = AgentEvent['type']
export type EventOf<T extends AgentEventType> = Extract<AgentEvent, { type: T }>

/** The answer itself, and the way every run begins and ends. */
type StreamEvent =
  | { type: 'sys_notice'; kind: string; text: string }
  | { type: 'heartbeat'; phase: 'preparing' | 'streaming' | 'compacting' }
  | { type: 'text_delta'; text: string }
  | { type: 'think_delta'; text: string }
  /** Whose words follow, where that is not the model that the run began with, or is that one again. */
  | { type: 'answering'; provider: string; model: string }
  | { type: 'error'; message: string; code?: FailureCode }
  | { type: 'aborted' }
  /** What the user has typed was a word to the program: no model has read it, and none shall. */
  | { type: 'command_answered' }
  | { type: 'message_end'; usage: RunUsage; stopReason: string; thinkMs?: number }
  | ({ type: 'task_report' } & TaskReport)
  | { type: 'turn_end' }

type ToolEvent =
  | ToolStart
  /** `refused`: the user, or the mode they chose, did not allow the call. Nothing has failed. */
  | { type: 'tool_result'; toolCallId: string; ok: boolean; output: string; refused?: true }
  | { type: 'doom_loop'; tool: string; count: number }
  | ApprovalRequestEvent
  | { type: 'todo'; todos: TodoItem[] }
  | { type: 'skills_changed'; scope: 'workspace' | 'global' }
  | { type: 'dna_updated'; reason: 'extraction' | 'feedback' | 'note' }
  | { type: 'review_findings'; findings: ReviewFinding[]; summary: string }
  | { type: 'taint_notice'; origin: string; kind: 'repo' | 'web'; findings: TaintFinding[] }
  | { type: 'taint_escalation'; why: string; classes: string[]; sources: string[] }
  | { type: 'preview_open'; ws: string; url?: string; previewHint?: PreviewHint }

interface ToolStart {
  type: 'tool_start'
  toolCallId: string
  name: string
  args: Record<string, unknown>
  /** Of the whole turn, with its first call. Whoever saves the call saves this with it, and nobody changes or shows it. */
  kept?: KeptTurn
}

export interface ApprovalRequestEvent {
  type: 'approval_request'
  requestId: string
  kind: 'write' | 'delete' | 'command' | 'mcp' | 'escape' | 'doom_loop' | 'question' | 'mcp_elicitation'
  title: string
  detail: string
  payload: Record<string, unknown>
}

/**
 * Why the user is asked in every mode: what is written starts programs later, is the policy for commands, or is what
 * later runs are told about the user.
 */
export type AskReason = 'programs' | 'policy' | 'memory'

/** What an answer to a request would mean. The gate puts it into the payload, beside what is asked for. */
export interface ApprovalTerms {
  /** No rule can stand in for the user the next time. */
  onceOnly?: boolean
  isDangerous?: boolean
  reason?: AskReason
  /** The rules that "always" and "never" keep for a command, as the user may edit them: `git status`. */
  scope?: string
  /** The new definition of a tool is to be accepted or refused, and either lasts. */
  isReview?: boolean
  /** No texts that could be compared: the detail says what is to be written. */
  isMade?: boolean
  /** The user is about to sign in, or not. */
  isSignIn?: boolean
}

type StateEvent =
  | { type: 'queued_count'; n: number }
  | { type: 'steer_injected'; text: string }
  | { type: 'goal_progress'; goal: string; pct: number; note: string }
  | { type: 'goal_verified'; goal: string }
  | { type: 'goal_done'; goal: string }
  | {
      type: 'plan_ready'
      plan: string
      sessionId: string
      title?: string
      steps?: string[]
      risks?: string[]
    }
  | { type: 'task_mode'; taskMode: TaskMode }
  | { type: 'compaction'; before: number; after: number }
  | { type: 'compaction_done'; summary: string }
  | { type: 'verify_run'; cmd: string; exitCode: number; outputTail: string }

type SubagentEvent =
  | {
      type: 'subagent_progress'
      id: string
      label: string
      done: number
      total: number
      step?: string
      pct?: number
      toolCall?: SubagentToolCall
    }
  | {
      type: 'role_route'
      role: 'plan' | 'search' | 'edit'
      agent: string
      provider: string
      model: string
      reason: string
    }
  | { type: 'background_done'; label: string; summary: string }

type VerificationEvent =
  | { type: 'critic_verdict'; findings: number; critical: number; summary: string }
  | {
      type: 'claim_audit'
      summary: string
      unsupported: number
      claims: { claim: string; kind: string; supported: boolean }[]
    }
  | { type: 'red_green'; compliant: boolean; reason: string }
  | {
      type: 'fake_tests'
      scanned: number
      high: number
      summary: string
      findings: { file: string; line: number; rule: string; severity: string; note: string }[]
    }
  | {
      type: 'mutation_gate'
      verdict:
        | 'killed-enough'
        | 'survivors'
        | 'boundary-survivors'
        | 'strong-small'
        | 'no-mutations'
        | 'baseline-failed'
        | 'skipped'
      inconclusive: boolean
      ran: number
      killed: number
      killRate: number
      detail: string
    }
  | { type: 'mutation_check'; honest: boolean | null; detail: string }
  | {
      type: 'proof_package'
      id: string
      file: string
      verdict: 'proven' | 'partial' | 'failed' | 'unproven'
      markdown: string
    }
  | { type: 'false_done'; claimed: number; falseDone: number; rate: number }
  | { type: 'budget_state'; label: string }
  | {
      type: 'run_receipt'
      files: string[]
      commands: CommandResult[]
      rounds: number
      verifyFailed: boolean
      durationMs: number
    }

/** How a run ended, in one record. Every run sends exactly one. */
export interface TaskReport {
  outcome: 'completed' | 'aborted' | 'error'
  summary: string
  /** Why it counts as failed, where no `error` event has said so. */
  code?: FailureCode
  files: string[]
  commands: CommandResult[]
  howToRun?: string
  nextSteps: string[]
  toolsUsed?: { name: string; count: number; ok: number; fail: number }[]
  notDone?: string[]
  taskMode?: TaskMode
  usage?: { inputTokens: number; outputTokens: number; costUsd: number }
  partial?: boolean
  stopReason?: string
  durationMs: number
}

export interface CommandResult {
  cmd: string
  ok: boolean
}

export interface PreviewHint {
  kind: 'dev' | 'static' | 'artifact'
  runtime?: string
  label?: string
  dir?: string
}

export interface ReviewFinding {
  severity: 'critical' | 'major' | 'minor' | 'nit'
  file: string
  line?: number
  note: string
}

export interface TaintFinding {
  rule: string
  label: string
  line: number | null
}
