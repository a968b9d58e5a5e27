import { messageOf } from '../../shared/base/messageOf.ts'
import { readField } from '../../shared/settings/field.ts'
import { fields } from '../../shared/settings/fields.ts'
import { platform } from '../platform/index.ts'
import { logLine } from './log/log.ts'
import { getSettings } from './settings/store.ts'
import { showWindow } from './showWindow.ts'

/** The same notice again within this time is a repetition. */
const SAME_MS = 15_000
/** Of several at once only the first is shown. */
const BURST_MS = 750
const MAX_REMEMBERED = 256

const shown = new Map<string, number>()
let lastAt = Number.NEGATIVE_INFINITY

const log = (level: 'debug' | 'warn', text: string) => logLine(level, 'notify', text)

export const notifyApprovalNeeded = (what: string): Promise<void> =>
  notifyAbsent('Varova — approval needed', what)

export const notifyScheduleDone = (job: string, ok: boolean): Promise<void> =>
  notifyAbsent(
    'Varova — schedule',
    `Job “${job}” ${ok ? 'finished successfully' : 'failed — open the session for details'}`,
  )

/** Calls a user who is elsewhere and wants to be called. Whoever has the window in front of them sees it there. */
export async function notifyAbsent(title: string, body: string): Promise<void> {
  try {
    const window = platform().window()
    if (!window || !isOn() || (await window.status()).focused) return
    await showNotification(title, body)
  } catch (error) {
    log('warn', `gated notification failed: ${messageOf(error).slice(0, 240)}`)
  }
}

function isOn(): boolean {
  try {
    return readField(fields.doneNotifications, getSettings())
  } catch {
    return true
  }
}

/** Shows a notice that brings the window when it is clicked. False when it was dropped. */
export async function showNotification(title: string, body: string): Promise<boolean> {
  const now = Date.now()
  const key = `${title}\0${body}`
  if (now - (shown.get(key) ?? Number.NEGATIVE_INFINITY) < SAME_MS) {
    log('debug', `dedup: identical notification suppressed (${title})`)
    return false
  }
  if (now - lastAt < BURST_MS) {
    log('debug', 'cooldown: notification burst suppressed')
    return false
  }
  // Counted before it is there: the next one may come while the desktop is asked.
  const before = lastAt
  lastAt = now
  shown.set(key, now)
  function dropped(reason: string): false {
    if (lastAt === now) lastAt = before
    shown.delete(key)
    log('warn', reason.slice(0, 240))
    return false
  }
  const permission = await platform().notificationState()
  if (permission !== 'granted') return dropped(`notification unavailable (permission=${permission})`)
  const outcome = await platform().notify({ title, body, onClick: () => void showWindow() })
  if (!outcome.ok) return dropped(`show failed: ${outcome.error}`)
  if (shown.size > MAX_REMEMBERED) for (const [each, at] of shown) if (now - at > SAME_MS) shown.delete(each)
  return true
}
