import { messageOf } from '../../../shared/base/messageOf.ts'
import { logLine } from '../log/log.ts'
import { REDACTED, redactText } from '../log/redact.ts'
import { readSettings } from '../settings/store.ts'

/** Stands for the address that the product's website will have. Nobody can own a name that ends like this. */
export const OFFICIAL_FEED = 'https://varova.invalid/updates/'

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

const LOOPBACK = ['127.0.0.1', 'localhost', '[::1]']

/** The address as it was typed; empty when no program may be fetched from there. */
export function sanitizeFeedUrl(raw: string): string {
  const text = raw.trim()
  if (!URL.canParse(text)) return ''
  const { protocol, hostname, username, password } = new URL(text)
  if (username || password) return ''
  return protocol === 'https:' || (protocol === 'http:' && LOOPBACK.includes(hostname)) ? text : ''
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
