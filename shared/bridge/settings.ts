import type { SettingsPatch } from '../settings/patch.ts'
import type { AppSettings } from '../settings/settings.ts'
import { type Reply, request } from './member.ts'

/** Settings, and what the program keeps about itself. */
export const SETTINGS = {
  getSettings: request<() => AppSettings>('plm:settings:get'),
  saveSettings: request<(patch: SettingsPatch) => AppSettings>('plm:settings:save'),
  profileExport: request<(workspace?: string) => Record<string, unknown>>('plm:profile:export'),
  profileImport: request<(payload: unknown, workspace?: string) => ProfileImportResult>('plm:profile:import'),
  logsOpenFolder: request<() => Reply<{ path: string }>>('plm:logs:openFolder'),
  logsExport: request<(maxBytes?: number) => LogExport>('plm:logs:export'),
  logsClear: request<() => Reply<{ path: string }>>('plm:logs:clear'),
  evidenceList: request<(limit?: number) => unknown>('plm:evidence:list'),
  evidenceOpenFolder: request<() => Reply<{ path: string }>>('plm:evidence:openFolder'),
  feedbackSave:
    request<(entry: Partial<FeedbackEntry>) => Reply<{ entry: FeedbackEntry }>>('plm:feedback:save'),
  feedbackList: request<() => FeedbackEntry[]>('plm:feedback:list'),
  feedbackPath: request<() => string>('plm:feedback:path'),
  feedbackMarkdown: request<(entry: Partial<FeedbackEntry>) => string>('plm:feedback:markdown'),
}

export type ProfileImportResult = Reply<{ settings: boolean; dna: boolean; skills: number; prompts: number }>

export interface LogExport {
  path: string | null
  content: string | null
  sanitized: true
  sessionRedactions: number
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
