import { request } from './member.ts'

export const UPDATES = {
  updateStatus: request<() => UpdateStatus>('plm:update:status'),
  updateFeedUrl: request<() => string>('plm:update:feedUrl'),
  updateSetFeedUrl: request<(url: string) => string>('plm:update:setFeedUrl'),
  updateCheck: request<() => UpdateStatus>('plm:update:check'),
  updateDownload: request<() => UpdateStatus>('plm:update:download'),
  updateInstall: request<() => boolean>('plm:update:install'),
}

/** How far the search for a newer version has come. */
export interface UpdateStatus {
  state: 'idle' | 'checking' | 'available' | 'none' | 'downloading' | 'downloaded' | 'error'
  info?: { version: string; releaseNotes?: string }
  /** While it is being downloaded; in bytes. */
  progress?: { percent: number; transferred: number; total: number }
  error?: string
  /** When it became so, in milliseconds. */
  since: number
}
