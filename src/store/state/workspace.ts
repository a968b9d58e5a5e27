import type { PlaybookData, PlaybookRevision } from '../../../shared/learned/playbook.ts'
import type { SkillEntry } from '../../../shared/learned/skills.ts'
import type { DnaStats, UserDNA } from '../../../shared/learned/userModel.ts'
import type { SubagentRecord } from '../../../shared/run/subagents.ts'
import type { SearchHit, TreeEntry } from '../../../shared/workspace/files.ts'
import type { CheckpointEntry, GitStatus } from '../../../shared/workspace/git.ts'
import type { PreviewStatus } from '../../../shared/workspace/preview.ts'
import type { PreviewError } from '../../lib/devLog.ts'
import type { Handover } from './view.ts'

/** What belongs to the open folder. Another one begins with all of it fresh. */
export interface WorkspaceState {
  /** Empty without a workspace. */
  workspace: string
  fileTree: TreeEntry | null
  treeLoading: boolean
  /** Null: nobody has searched. Empty: nothing was found. */
  searchResults: SearchHit[] | null
  searching: boolean
  git: GitStatus | null
  commitSuggestion: Handover | null
  /** What stands in the field of the source control page. */
  commitMessage: string
  /** The checkpoints that are offered for choice. */
  rewindPicker: CheckpointEntry[] | null

  previewUrl: string
  /** Who chose the address. */
  previewSource: '' | 'user' | 'static' | 'dev'
  previewError: PreviewError | null
  previewStatus: PreviewStatus | null
  /** The workspace that the address belongs to. */
  previewWs: string
  previewAuto: PreviewAutoTarget | null

  /** Newest start first. */
  subagents: SubagentRecord[]
  subagentsLoading: boolean
  /** Why the ledger could not be read the last time. */
  subagentsError: string | null
  subagentDetailId: string | null
  subagentSteps: Record<string, SubagentStep[]>

  dna: UserDNA | null
  dnaStats: DnaStats | null
  dnaSuggestion: { patternId?: string; text: string } | null
  dnaLoading: boolean
  playbook: PlaybookData | null
  /** Newest first. */
  playbookHistory: PlaybookRevision[]
  lastPlaybookLearning: { summary: string; version: number; ts: number } | null
  skills: SkillEntry[]
  skillsTrustNeeded: boolean
}

/** The preview that the last run asks for. A higher `seq` is a new request. */
export interface PreviewAutoTarget {
  seq: number
  kind: 'dev' | 'static' | 'artifact'
  dir?: string
  runtime?: string
  label?: string
  ws: string
  /** Its address came along, so that there is nothing to start. */
  isServed?: boolean
}

export interface SubagentStep {
  at: number
  done: number
  total: number
  step?: string
}

export const startWorkspace = (): WorkspaceState => ({
  workspace: '',
  fileTree: null,
  treeLoading: false,
  searchResults: null,
  searching: false,
  git: null,
  commitSuggestion: null,
  commitMessage: '',
  rewindPicker: null,

  previewUrl: '',
  previewSource: '',
  previewError: null,
  previewStatus: null,
  previewWs: '',
  previewAuto: null,

  subagents: [],
  subagentsLoading: false,
  subagentsError: null,
  subagentDetailId: null,
  subagentSteps: {},

  dna: null,
  dnaStats: null,
  dnaSuggestion: null,
  dnaLoading: false,
  playbook: null,
  playbookHistory: [],
  lastPlaybookLearning: null,
  skills: [],
  skillsTrustNeeded: false,
})
