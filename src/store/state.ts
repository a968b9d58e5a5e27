import type { PlaybookData, PlaybookRevision } from '../../shared/learned/playbook.ts'
import type { SkillEntry } from '../../shared/learned/skills.ts'
import type { DnaStats, UserDNA } from '../../shared/learned/userModel.ts'
import type { ApprovalRequestEvent, ReviewFinding, TaskReport } from '../../shared/run/events.ts'
import type { SubagentRecord, SubagentToolCall } from '../../shared/run/subagents.ts'
import type { UsageRecord } from '../../shared/run/usage.ts'
import type { TaskMode } from '../../shared/run/vocabulary.ts'
import type { ScheduleJob } from '../../shared/schedule.ts'
import type { SessionMeta, SessionRecord, TodoItem } from '../../shared/session.ts'
import { type AppSettings, DEFAULT_SETTINGS } from '../../shared/settings.ts'
import type { SearchHit, TreeEntry } from '../../shared/workspace/files.ts'
import type { CheckpointEntry, GitStatus } from '../../shared/workspace/git.ts'
import type { PreviewStatus } from '../../shared/workspace/preview.ts'
import type { PreviewError } from '../lib/devLog.ts'

/** A file in the editor. */
export interface EditorTab {
  path: string
  content: string
  /** What was last read from the disk or written to it. */
  original: string
  dirty: boolean
}

/** A run that has begun. It outlives the page in local storage until the run has ended. */
export interface ActiveRunRecord {
  task: string
  sessionId: string
  workspace: string
  at: number
}

/** How the watchdog sees a quiet run. */
export interface RunRecovery {
  since: number
  phase: 'stalled' | 'recovering' | 'recovered'
  note?: string
}

export interface PendingApproval {
  requestId: string
  kind: ApprovalRequestEvent['kind']
  title: string
  detail: string
  toolName?: string
  command?: string
  /** The answers that a question offers, as the engine sent them. */
  choices?: unknown
  allowText?: unknown
}

export interface PlanProposal {
  title: string
  steps: string[]
  risks: string[]
  /** The plan as it came. */
  raw: string
}

export interface ProofGate {
  id: 'verify' | 'redGreen' | 'fakes' | 'mutation' | 'critic' | 'receipt'
  tone: 'ok' | 'warn' | 'bad'
  detail: string
  at: number
}

/** What speaks for the work of the current turn. */
export interface ProofState {
  status: 'unproven' | 'proven' | 'failed'
  /** At most one an id. */
  gates: ProofGate[]
  updatedAt: number
  mutation: { verdict: string; ran: number; killed: number; inconclusive: boolean } | null
}

export interface SubagentProgress {
  label: string
  done: number
  total: number
  step?: string
  pct?: number
}

export interface SubagentStep {
  at: number
  done: number
  total: number
  step?: string
}

/** The preview that the last run asks for. A higher `seq` is a new request. */
export interface PreviewAutoTarget {
  seq: number
  kind: 'dev' | 'static' | 'artifact'
  dir?: string
  runtime?: string
  label?: string
  ws: string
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

/** A text handed over. `seq` grows each time, so that the same text twice is noticed. */
export interface Handover {
  text: string
  seq: number
}

/** Everything that more than one component reads. No value is changed in place. */
export interface AppState {
  /** Until then the page shows nothing but a spinner. */
  booted: boolean
  /** Keys and tokens are masked. */
  settings: AppSettings
  /** Until then `settings` holds the defaults, and nothing is saved. */
  settingsLoaded: boolean

  /** Empty without a workspace. */
  wsPath: string
  fileTree: TreeEntry | null
  treeLoading: boolean
  git: GitStatus | null
  commitSuggestion: Handover | null
  /** Null: nobody has searched. Empty: nothing was found. */
  searchResults: SearchHit[] | null
  searching: boolean

  tabs: EditorTab[]
  activeTab: string | null

  session: SessionRecord | null
  /** Newest first. */
  sessions: SessionMeta[]
  running: boolean
  runStartedAt: number | null
  runRecovery: RunRecovery | null
  /** An interrupted run, found at the start and offered for resumption. */
  resumableRun: ActiveRunRecord | null
  todos: TodoItem[]
  pendingApproval: PendingApproval | null
  planProposal: PlanProposal | null
  sessionUsage: UsageRecord
  lastTurnUsage: UsageRecord | null
  activeGoal: { goal: string; pct?: number } | null
  taskMode: TaskMode
  /** Typed during a run, waiting to be sent. */
  queuedItems: string[]
  /** How many of them the engine has not taken yet. */
  queuedCount: number
  /** The ids of the rows that the engine still holds in its queue, the oldest first. It hands them to the model itself. */
  heldRows: readonly string[]
  steerPending: boolean
  subagentProgress: Record<string, SubagentProgress>
  lastReview: { findings: ReviewFinding[]; summary: string } | null
  /** In tokens; 0 when nobody knows. */
  ctxWindow: number
  ctxWindowEstimated: boolean
  /** Streamed in this turn and in no reported usage yet. */
  liveStreamChars: number
  falseDoneStats: { claimed: number; falseDone: number; rate: number } | null
  verificationBudgetLabel: string
  lastTaskReport: (TaskReport & { at: number }) | null
  continueHint: { task: string; reason: 'compacted' | 'error' | 'truncated' } | null
  /** Sent with the next message. */
  artifactComments: string[]
  composerInsert: Handover | null
  flowSuggest: { text: string } | null

  proof: ProofState
  proofVisible: boolean

  dna: UserDNA | null
  dnaStats: DnaStats | null
  dnaSuggestion: { patternId?: string; text: string } | null
  dnaLoading: boolean
  playbook: PlaybookData | null
  /** Newest first. */
  playbookHistory: PlaybookRevision[]
  lastPlaybookLearning: { summary: string; version: number; ts: number } | null
  /** Newest start first. */
  subagents: SubagentRecord[]
  subagentsLoading: boolean
  subagentDetailId: string | null
  subagentSteps: Record<string, SubagentStep[]>
  subagentToolCalls: Record<string, SubagentToolCall[]>
  skills: SkillEntry[]
  skillsOpen: boolean
  skillsTrustNeeded: boolean

  scheduledJobs: ScheduleJob[]
  scheduledOpen: boolean

  terminalId: string | null
  terminalOpen: boolean
  termHeight: number

  previewOpen: boolean
  previewUrl: string
  /** Who chose the address. */
  previewSource: '' | 'user' | 'static' | 'dev'
  previewError: PreviewError | null
  previewStatus: PreviewStatus | null
  /** The workspace that the address belongs to. */
  previewWs: string
  previewAuto: PreviewAutoTarget | null

  /** The view that is shown: one of the rail, "editor" or "search". */
  rail: string
  sidebarOpen: boolean
  chatOpen: boolean
  chatWidth: number
  focusMode: boolean
  paletteOpen: boolean
  modelPickerOpen: boolean
  settingsOpen: boolean
  settingsSection: string
  shortcutsOpen: boolean
  onboardingOpen: boolean
  newProjectOpen: boolean
  cloneOpen: boolean
  diffView: DiffViewRequest | null
  capabilityPanel: CapabilityPanel | null
  rewindPicker: CheckpointEntry[] | null
  notice: string | null
}

/** Stands until the stored settings have arrived, and for every member that they lack. */
export const PAGE_DEFAULT_SETTINGS: AppSettings = { ...DEFAULT_SETTINGS, theme: 'follow' }

export const INITIAL_PROOF_STATE: ProofState = { status: 'unproven', gates: [], updatedAt: 0, mutation: null }

export const NO_USAGE: UsageRecord = {
  inputTokens: 0,
  outputTokens: 0,
  costUsd: 0,
  cacheReadTokens: 0,
  cacheCreationTokens: 0,
  attempts: [],
}

export const CHAT_WIDTH_KEY = 'varova.chatWidth'
export const FOCUS_MODE_KEY = 'varova.focusMode'

export const clampChatWidth = (width: number): number => Math.min(720, Math.max(320, Math.round(width)))

export function readChatWidth(): number {
  const width = Number(readStored(CHAT_WIDTH_KEY))
  return Number.isFinite(width) && width > 0 ? clampChatWidth(width) : 400
}

const readFocusMode = (): boolean => readStored(FOCUS_MODE_KEY) === '1'

function readStored(key: string): string | null {
  try {
    return localStorage.getItem(key)
  } catch {
    return null
  }
}

/** The one after it; the first after the last, and for one that is not in the list. */
export function nextInCycle<T>(list: readonly [T, ...T[]], current: unknown): T {
  return list[list.indexOf(current as T) + 1] ?? list[0]
}

export const startState = (): AppState => ({
  booted: false,
  settings: PAGE_DEFAULT_SETTINGS,
  settingsLoaded: false,

  wsPath: '',
  fileTree: null,
  treeLoading: false,
  git: null,
  commitSuggestion: null,
  searchResults: null,
  searching: false,

  tabs: [],
  activeTab: null,

  session: null,
  sessions: [],
  running: false,
  runStartedAt: null,
  runRecovery: null,
  resumableRun: null,
  todos: [],
  pendingApproval: null,
  planProposal: null,
  sessionUsage: NO_USAGE,
  lastTurnUsage: null,
  activeGoal: null,
  taskMode: 'build',
  queuedItems: [],
  queuedCount: 0,
  heldRows: [],
  steerPending: false,
  subagentProgress: {},
  lastReview: null,
  ctxWindow: 0,
  ctxWindowEstimated: false,
  liveStreamChars: 0,
  falseDoneStats: null,
  verificationBudgetLabel: '',
  lastTaskReport: null,
  continueHint: null,
  artifactComments: [],
  composerInsert: null,
  flowSuggest: null,

  proof: INITIAL_PROOF_STATE,
  proofVisible: false,

  dna: null,
  dnaStats: null,
  dnaSuggestion: null,
  dnaLoading: false,
  playbook: null,
  playbookHistory: [],
  lastPlaybookLearning: null,
  subagents: [],
  subagentsLoading: false,
  subagentDetailId: null,
  subagentSteps: {},
  subagentToolCalls: {},
  skills: [],
  skillsOpen: false,
  skillsTrustNeeded: false,

  scheduledJobs: [],
  scheduledOpen: false,

  terminalId: null,
  terminalOpen: false,
  termHeight: 240,

  previewOpen: false,
  previewUrl: '',
  previewSource: '',
  previewError: null,
  previewStatus: null,
  previewWs: '',
  previewAuto: null,

  rail: 'workspace',
  sidebarOpen: true,
  chatOpen: true,
  chatWidth: readChatWidth(),
  focusMode: readFocusMode(),
  paletteOpen: false,
  modelPickerOpen: false,
  settingsOpen: false,
  settingsSection: 'general',
  shortcutsOpen: false,
  onboardingOpen: false,
  newProjectOpen: false,
  cloneOpen: false,
  diffView: null,
  capabilityPanel: null,
  rewindPicker: null,
  notice: null,
})
