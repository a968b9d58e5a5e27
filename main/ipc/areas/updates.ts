/*
 * Connects the page with the update service: its state, its feed address, and checking,
 * downloading and installing.
 */
import type { UPDATES } from '../../../shared/bridge/updates.ts'
import { feedUrl } from '../../services/updates/feed.ts'
import { updateStatus } from '../../services/updates/status.ts'
import { checkForUpdate, downloadUpdate, installUpdate, setFeedUrl } from '../../services/updates/updates.ts'
import type { Forwards } from '../forwards.ts'
import { textOf } from '../hub.ts'

/** Newer versions of the program. */
export const updates: Forwards<typeof UPDATES> = {
  updateStatus,
  updateFeedUrl: feedUrl,
  // The only argument converted here; the other members are the service functions themselves.
  updateSetFeedUrl: (url) => setFeedUrl(textOf(url)),
  updateCheck: checkForUpdate,
  updateDownload: downloadUpdate,
  updateInstall: installUpdate,
}
