import { PUSHES } from '../../../shared/bridge/pushes.ts'
import type { UpdateStatus } from '../../../shared/bridge/updates.ts'
import { platform } from '../../platform/index.ts'
import { logLine } from '../log/log.ts'
import { scrub } from './feed.ts'

export type News = Omit<UpdateStatus, 'since'>

let last: UpdateStatus = { state: 'idle', since: Date.now() }

export const updateStatus = (): UpdateStatus => last

/** Tells the page and the log how far the update has come. */
export function record(news: News): void {
  last = { ...news, since: Date.now() }
  if (news.error !== undefined) last.error = scrub(news.error)
  if (last.state === 'error') logLine('warn', 'update', last.error || 'update failed')
  else logLine('debug', 'update', `state=${last.state}`)
  platform().send(PUSHES.onUpdateStatus, last)
}

export const recordError = (error: string): void => record({ state: 'error', error })

/** Whoever has changed the feed knows that nothing is known of it yet. */
export function forgetStatus(): void {
  last = { state: 'idle', since: Date.now() }
}
