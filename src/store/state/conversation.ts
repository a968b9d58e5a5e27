import type {
  ApprovalRequestEvent,
  ApprovalTerms,
  ReviewFinding,
  TaskReport,
} from '../../../shared/run/events.ts'
import type { SubagentToolCall } from '../../../shared/run/subagents.ts'
import type { UsageRecord } from '../../../shared/run/usage.ts'
import type { TaskMode } from '../../../shared/run/vocabulary.ts'
import type { SessionRecord, TodoItem } from '../../../shared/session.ts'

/** What belongs to the open conversation. Another one begins with all of it fresh. */
export interface ConversationState {
  session: SessionRecord | null
  /** The user has given it a title. Else its first message does. */
  isNamed: boolean
  running: boolean
  /** Also of a run that the window has not started and does not follow. */
  runStartedAt: number | null
  runRecovery: RunRecovery | null
  todos: TodoItem[]
  taskMode: TaskMode
  activeGoal: { goal: string; pct?: number } | null
  planProposal: PlanProposal | null
  /** The working agent has not heard yet what the user makes of its plan. */
  planAnswered: boolean
  lastReview: { findings: ReviewFinding[]; summary: string } | null
  lastTaskReport: (TaskReport & { at: number }) | null
  continueHint: { task: string; reason: 'compacted' | 'error' | 'truncated' } | null

  /** All requests without an answer, the newest last. That one is on show; the others come back after it. */
  waitingApprovals: readonly WaitingApproval[]
  pendingApproval: PendingApproval | null
  diffView: DiffViewRequest | null

  /** Typed during a run, waiting to be sent. */
  queuedItems: string[]
  /** How many of them the engine has not taken yet. */
  queuedCount: number
  steerPending: boolean
  /** Sent with the next message. */
  artifactComments: string[]
  flowSuggest: { text: string } | null
  /** What a command of the user has brought, above the composer. */
  capabilityPanel: CapabilityPanel | null

  subagentProgress: Record<string, SubagentProgress>
  /** As they were streamed. The subagents' records hold the calls for good. */
  subagentToolCalls: Record<string, SubagentToolCall[]>

  sessionUsage: UsageRecord
  lastTurnUsage: UsageRecord | null
  /** Streamed in this turn and in no reported usage yet. */
  liveStreamChars: number
  verificationBudgetLabel: string

  proof: ProofState
  proofVisible: boolean
}

/** How the watchdog sees a quiet run. */
export interface RunRecovery {
  since: number
  phase: 'stalled' | 'recovering' | 'recovered'
  note?: string
}

export interface PlanProposal {
  title: string
  steps: string[]
  risks: string[]
  /** The plan as it came. */
  raw: string
}

export interface WaitingApproval {
  request: PendingApproval
  /** A file to be written is shown with its change. */
  diff: DiffViewRequest | null
}

export interface PendingApproval extends ApprovalTerms {
  requestId: string
  kind: ApprovalRequestEvent['kind']
  title: string
  detail: string
  toolName?: string
  /** The answers that a question offers, as the engine sent them. */
  choices?: unknown
  allowText?: unknown
}

export interface DiffViewRequest {
  title: string
  path: string
  oldText: string
  newText: string
  /** Shown in place of the two texts. */
  patch?: string
  approvalRequestId?: string
}

export interface CapabilityPanel {
  title: string
  kind: 'diff' | 'test' | 'explain' | 'skills' | 'mcp' | 'budget'
  text: string
  seq: number
  at: number
}

export interface SubagentProgress {
  label: string
  done: number
  total: number
  step?: string
  pct?: number
}

/** What speaks for the work of the current turn. */
export interface ProofState {
  status: 'unproven' | 'proven' | 'failed'
  /** At most one an id. */
  gates: ProofGate[]
  updatedAt: number
  mutation: { verdict: string; ran: number; killed: number; inconclusive: boolean } | null
}

export interface ProofGate {
  id: 'verify' | 'redGreen' | 'fakes' | 'mutation' | 'critic' | 'receipt'
  tone: 'ok' | 'warn' | 'bad'
  detail: string
  at: number
}

export const INITIAL_PROOF_STATE: ProofState = { status: 'unproven', gates: [], updatedAt: 0, mutation: null }

export const NO_USAGE: UsageRecord = {
  inputTokens: 0,
  outputTokens: 0,
  costUsd: 0,
  cacheReadTokens: 0,
  cacheCreationTokens: 0,
  attempts: [],
}

export const startConversation = (): ConversationState => ({
  session: null,
  isNamed: false,
  running: false,
  runStartedAt: null,
  runRecovery: null,
  todos: [],
  taskMode: 'build',
  activeGoal: null,
  planProposal: null,
  planAnswered: false,
  lastReview: null,
  lastTaskReport: null,
  continueHint: null,

  waitingApprovals: [],
  pendingApproval: null,
  diffView: null,

  queuedItems: [],
  queuedCount: 0,
  steerPending: false,
  artifactComments: [],
  flowSuggest: null,
  capabilityPanel: null,

  subagentProgress: {},
  subagentToolCalls: {},

  sessionUsage: NO_USAGE,
  lastTurnUsage: null,
  liveStreamChars: 0,
  verificationBudgetLabel: '',

  proof: INITIAL_PROOF_STATE,
  proofVisible: false,
})
