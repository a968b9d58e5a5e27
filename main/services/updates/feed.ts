import { messageOf } from '../../../shared/base/messageOf.ts'
import { OFFICIAL_FEED, sanitizeFeedUrl } from '../../../shared/updates.ts'
import { logLine } from '../log/log.ts'
import { REDACTED, redactText } from '../log/redact.ts'
import { readSettings } from '../settings/store.ts'

/** The folder on the network in which newer versions appear. */
export const feedUrl = (): string =>
  sanitizeFeedUrl(storedFeed()) || sanitizeFeedUrl(process.env.VAVEDI_UPDATE_FEED_URL ?? '') || OFFICIAL_FEED

function storedFeed(): string {
  try {
    return String(readSettings().updates?.feedUrl ?? '')
  } catch (error) {
    logLine('warn', 'update', `settings read failed: ${messageOf(error).slice(0, 160)}`)
    return ''
  }
}

/** An address for texts: without a login, and without the query that may be signed. */
export function safeFeedUrl(address: string): string {
  if (!URL.canParse(address)) return '<invalid-url>'
  const url = new URL(address)
  url.username = ''
  url.password = ''
  url.search = ''
  url.hash = ''
  return url.href
}

const LOGIN = /\/\/[^\s/:@]+:[^\s/@]+@/g
const SECRET_PARAMETER = /([?&])(?:token|key|api_key|apikey|password|secret|sig|signature)=[^&#\s"']*/gi

/** An error text as the log and the page may have it. */
export function scrub(text: string): string {
  const feed = feedUrl()
  const plain = text
    .replaceAll(feed, safeFeedUrl(feed))
    .replace(LOGIN, `//${REDACTED}@`)
    .replace(SECRET_PARAMETER, `$1${REDACTED}`)
  return redactText(plain).text
}
