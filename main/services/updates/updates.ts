import { messageOf } from '../../../shared/base/messageOf.ts'
import type { UpdateStatus } from '../../../shared/bridge/updates.ts'
import { readField } from '../../../shared/settings/field.ts'
import { fields } from '../../../shared/settings/fields.ts'
import { OFFICIAL_FEED, sanitizeFeedUrl } from '../../../shared/updates.ts'
import { platform } from '../../platform/index.ts'
import { logLine } from '../log/log.ts'
import { readSettings, saveSettings } from '../settings/store.ts'
import { createUpdateClient, type UpdateClient } from './client.ts'
import { feedUrl, safeFeedUrl } from './feed.ts'
import { forgetStatus, record, recordError, updateStatus } from './status.ts'

const AUTO_CHECK_MS = 600_000

let client: UpdateClient | null = null

export const checkForUpdate = (): Promise<UpdateStatus> => withClient((client) => client.check(feedUrl()))

/** Only when the user asks for it. */
export const downloadUpdate = (): Promise<UpdateStatus> => withClient((client) => client.download(feedUrl()))

/** Quits, and starts the downloaded version. True when that has begun. */
export function installUpdate(): boolean {
  if (isStoreManaged()) {
    recordError(STORE_MANAGED)
    return false
  }
  if (!client?.isReady()) {
    recordError('No update has been downloaded yet.')
    return false
  }
  const begun = platform().relaunch()
  if (!begun.ok) recordError(`install: ${begun.error}`)
  return begun.ok
}

/** An address that is refused is stored as none, so that the next feed in the order applies. Returns that one. */
export function setFeedUrl(raw: string): string {
  const accepted = sanitizeFeedUrl(raw)
  try {
    const settings = readSettings()
    saveSettings({ ...settings, updates: { ...settings.updates, feedUrl: accepted } })
  } catch (error) {
    recordError(`settings: ${messageOf(error)}`)
    return feedUrl()
  }
  const feed = feedUrl()
  if (raw.trim() && !accepted) {
    recordError(
      `Feed URL rejected — only https:// (or loopback http for dev) is allowed. Using the official feed: ${safeFeedUrl(feed)}`,
    )
  } else {
    forgetStatus()
    logLine('info', 'update', `feed updated → ${safeFeedUrl(feed)}`)
  }
  return feed
}

/** Arms the one check that nobody asks for. It never downloads. */
export function scheduleAutoCheck(): void {
  if (isStoreManaged()) logLine('info', 'update', 'auto-check skipped — Store-managed build')
  else if (!wantsAutoCheck()) logLine('debug', 'update', 'auto-check disabled by settings')
  else if (feedUrl() === OFFICIAL_FEED) logLine('debug', 'update', 'auto-check skipped — no feed yet')
  else setTimeout(() => void checkForUpdate(), AUTO_CHECK_MS).unref()
}

function wantsAutoCheck(): boolean {
  try {
    return readField(fields.autoCheck, readSettings())
  } catch (error) {
    logLine('warn', 'update', `auto-check settings read failed: ${messageOf(error).slice(0, 160)}`)
    return true
  }
}

async function withClient(work: (client: UpdateClient) => Promise<void>): Promise<UpdateStatus> {
  if (isStoreManaged()) recordError(STORE_MANAGED)
  else {
    client ??= createUpdateClient(record)
    await work(client).catch((error) => recordError(messageOf(error)))
  }
  return updateStatus()
}

const STORE_MANAGED =
  'STORE_MANAGED: updates are delivered by the Microsoft Store; the in-app updater is disabled in this build.'

function isStoreManaged(): boolean {
  const { env } = process
  return (
    env.VAVEDI_STORE_BUILD === '1' ||
    env.VAVEDI_STORE_MANAGED === '1' ||
    Boolean(env.PACKAGE_FAMILY_NAME || env.APPX_PACKAGE_FAMILY_NAME)
  )
}
