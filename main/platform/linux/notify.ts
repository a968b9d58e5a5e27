/*
 * Shows notifications through the desktop's own service on the session bus and runs the matching
 * handler on a click. notify listens for clicks before it sends, then files the handler under the
 * number that the service returns. That number comes back in the signals for a click and for
 * closing, and closing drops the handler.
 */
import type { Notice } from '../surroundings.ts'
import type { Done } from '../types.ts'
import { type Bus, sessionBus } from './bus.ts'

const NOTIFICATIONS = {
  destination: 'org.freedesktop.Notifications',
  path: '/org/freedesktop/Notifications',
  interface: 'org.freedesktop.Notifications',
}
const DESKTOP_CHOOSES = -1

/** What a click on each of those that can still be seen does. */
const clicks = new Map<number, () => void>()
/**
 * Keeps listeners to one set per connection, or a click would run its handler several times. A new
 * bus after a break is not in here and is listened to afresh.
 */
const heard = new WeakSet<Bus>()

export async function notify({ title, body, onClick }: Notice, icon: string): Promise<Done> {
  const bus = await sessionBus()
  hearClicks(bus)
  // Escapes only for a service that reads markup; others would show "&amp;" as it stands.
  const text = (await abilities(bus)).includes('body-markup') ? escapeMarkup(body) : body
  // "default" is the click on the notification itself.
  const actions = onClick ? ['default', 'Open'] : []
  // The order has to match the signature given to Notify. The 0 says that no earlier notification
  // is replaced.
  const values = ['Varova', 0, icon, title, text, actions, [], DESKTOP_CHOOSES]
  const [id] = await bus.call(NOTIFICATIONS, 'Notify', 'susssasa{sv}i', ...values)
  if (onClick) clicks.set(Number(id), onClick)
  return { ok: true }
}

export async function notificationState(): Promise<'granted' | 'unsupported'> {
  try {
    await abilities(await sessionBus())
    return 'granted'
  } catch {
    return 'unsupported'
  }
}

async function abilities(bus: Bus): Promise<string[]> {
  const [names] = await bus.call(NOTIFICATIONS, 'GetCapabilities')
  return names as string[]
}

function hearClicks(bus: Bus): void {
  if (heard.has(bus)) return
  heard.add(bus)
  bus.listen(NOTIFICATIONS, 'ActionInvoked', (id: number) => clicks.get(id)?.())
  bus.listen(NOTIFICATIONS, 'NotificationClosed', (id: number) => clicks.delete(id))
}

/** These three alone: some services show other entities as they are written. */
const escapeMarkup = (text: string) => text.replace(/&/g, '&amp;').replace(/</g, '&lt;').replace(/>/g, '&gt;')
