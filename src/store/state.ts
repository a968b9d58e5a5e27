import type { ScheduleJob } from '../../shared/schedule.ts'
import type { SessionMeta } from '../../shared/session.ts'
import { type AppSettings, DEFAULT_SETTINGS } from '../../shared/settings/settings.ts'
import { type ConversationState, startConversation } from './state/conversation.ts'
import { startView, type ViewState } from './state/view.ts'
import { startWorkspace, type WorkspaceState } from './state/workspace.ts'

/**
 * Everything that more than one component reads, by how long it lives. No value is changed in place. A new member goes
 * to the record whose end it should share.
 */
export interface AppState extends PageState, ViewState, WorkspaceState, ConversationState {}

/** What the page knows as long as it lives, whatever is open. */
export interface PageState {
  /** Until then the page shows nothing but a spinner. */
  booted: boolean
  /** Keys and tokens are masked. */
  settings: AppSettings
  /** Until then `settings` holds the defaults, and nothing is saved. */
  settingsLoaded: boolean
  /** Why the user's work is not on the disk, in their language. Null again with the first save that works. */
  saveFault: string | null

  /** Newest first. */
  sessions: SessionMeta[]
  /** An interrupted run, found at the start and offered for resumption. */
  resumableRun: ActiveRunRecord | null
  /** The ids of the rows that the engine still holds in its queues, the oldest first. It hands them to the model itself. */
  heldRows: readonly string[]
  scheduledJobs: ScheduleJob[]

  /** They may hold unsaved work, so another folder leaves them open. */
  tabs: EditorTab[]
  activeTab: string | null
  /** What stands in the editors of the pages, neither saved nor given up. */
  typed: Readonly<Record<string, object>>
  terminalId: string | null
  /** Where the terminal began. It stays there when another workspace is opened. */
  terminalFolder: string

  /** Of the chosen model, in tokens; 0 when nobody knows. */
  ctxWindow: number
  ctxWindowEstimated: boolean
  /** Counted over all runs there ever were. */
  falseDoneStats: { claimed: number; falseDone: number; rate: number } | null
}

/** A file in the editor. */
export interface EditorTab {
  path: string
  content: string
  /** What was last read from the disk or written to it. */
  original: string
  dirty: boolean
  /** When the user last changed it. */
  typedAt?: number
  /** The file says something else by now than `original`, and the user knows. */
  overtaken?: true
  /** The file is not UTF-8: writing would put other letters in the place of its own. */
  readOnly?: true
}

/** A run that has begun. It outlives the page in local storage until the run has ended. */
export interface ActiveRunRecord {
  task: string
  sessionId: string
  workspace: string
  at: number
}

/** Stands until the stored settings have arrived, and for every member that they lack. */
export const PAGE_DEFAULT_SETTINGS: AppSettings = { ...DEFAULT_SETTINGS, theme: 'follow' }

const startPage = (): PageState => ({
  booted: false,
  settings: PAGE_DEFAULT_SETTINGS,
  settingsLoaded: false,
  saveFault: null,

  sessions: [],
  resumableRun: null,
  heldRows: [],
  scheduledJobs: [],

  tabs: [],
  activeTab: null,
  typed: {},
  terminalId: null,
  terminalFolder: '',

  ctxWindow: 0,
  ctxWindowEstimated: false,
  falseDoneStats: null,
})

export const startState = (): AppState => ({
  ...startPage(),
  ...startView(),
  ...startWorkspace(),
  ...startConversation(),
})
