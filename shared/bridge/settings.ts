import type { SettingsPatch } from '../settings/patch.ts'
import type { AppSettings } from '../settings/settings.ts'
import { type Reply, request } from './member.ts'
import type { FalseDoneRate } from './models.ts'

/** Settings, and what the program keeps about itself. */
export const SETTINGS = {
  getSettings: request<() => AppSettings>('plm:settings:get'),
  saveSettings: request<(patch: SettingsPatch) => AppSettings>('plm:settings:save'),
  profileExport: request<(workspace?: string) => Record<string, unknown>>('plm:profile:export'),
  profileImport: request<(payload: unknown, workspace?: string) => ProfileImportResult>('plm:profile:import'),
  logsOpenFolder: request<() => Reply<{ path: string }>>('plm:logs:openFolder'),
  logsExport: request<(maxBytes?: number) => LogExport>('plm:logs:export'),
  logsClear: request<() => Reply<{ path: string }>>('plm:logs:clear'),
  evidenceList: request<(limit?: number) => EvidenceList>('plm:evidence:list'),
  evidenceOpenFolder: request<() => Reply<{ path: string }>>('plm:evidence:openFolder'),
  feedbackSave:
    request<(entry: Partial<FeedbackEntry>) => Reply<{ entry: FeedbackEntry }>>('plm:feedback:save'),
  feedbackList: request<() => FeedbackEntry[]>('plm:feedback:list'),
  feedbackPath: request<() => string>('plm:feedback:path'),
  feedbackMarkdown: request<(entry: Partial<FeedbackEntry>) => string>('plm:feedback:markdown'),
}

/** The user was asked, and would rather not. */
export const PROFILE_DECLINED = 'PROFILE_DECLINED'
export type ProfileImportResult = Reply<{ settings: boolean; dna: boolean; skills: number; prompts: number }>

export interface LogExport {
  path: string | null
  content: string | null
  sanitized: true
  sessionRedactions: number
}

/** What the checks have left on this machine. */
export interface EvidenceList {
  proofs: {
    dir: string | null
    /** Of all proofs in the folder. */
    count: number
    recent: EvidenceProofRow[]
  }
  /** The last runs that were judged, oldest first. */
  falseDone: FalseDoneRate & {
    recent: { runId: string; at: number; gateVerdict: string; falseDone: boolean }[]
  }
}

/** One signed proof. Of a file that can't be read only its path is known. */
export interface EvidenceProofRow {
  file: string
  id?: string
  verdict?: string
  createdAt?: string
  workspaceName?: string
  taskKind?: string
}

export interface FeedbackEntry {
  id: string
  at: number
  kind: 'bug' | 'improvement' | 'feature' | 'other'
  message: string
  contact?: string
  diagnostics?: {
    appVersion: string
    platform: string
    language: string
    workspacesOpened: number
    sessions: number
  }
  status: 'new'
  redacted: number
  sanitized: true
}
