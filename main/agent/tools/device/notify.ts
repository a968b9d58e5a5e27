/*
 * Shows a desktop notification with the given title and body, and turns an error from the desktop
 * into a failed outcome.
 */
import { asString } from '../../toolkit/args.ts'
import { fail, ok } from '../../toolkit/context.ts'
import { onDesktop } from './onDesktop.ts'

export const notifyUser = onDesktop('Notifications are', async (desktop, args) => {
  const shown = await desktop.notify(asString(args.title), asString(args.body))
  return shown.ok ? ok('Notification shown.') : fail(`notify_user: ${shown.error}`)
})
