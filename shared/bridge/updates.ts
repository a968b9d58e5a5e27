import { request } from './member.ts'

export const UPDATES = {
  updateStatus: request<() => unknown>('plm:update:status'),
  updateFeedUrl: request<() => string>('plm:update:feedUrl'),
  updateSetFeedUrl: request<(url: string) => string>('plm:update:setFeedUrl'),
  updateCheck: request<() => unknown>('plm:update:check'),
  updateDownload: request<() => unknown>('plm:update:download'),
  updateInstall: request<() => boolean>('plm:update:install'),
}
