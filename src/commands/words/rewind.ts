/*
 * Fetches the checkpoints, describes the first few in the conversation and then hands the full
 * list to the picker.
 */
import type { AppStore } from '../../store/appStore.ts'
import { isStillHere, wordsOf } from '../answer.ts'

/**
 * Shortens the text alone: of 12 checkpoints 8 are described, while the title says 12 and the
 * picker gets all 12.
 */
const LISTED = 8

/** Lists the newest checkpoints, and offers them all for choice. */
export async function run(store: AppStore): Promise<void> {
  const { settings, now, change, listCheckpoints } = store
  const t = wordsOf(store)
  try {
    const checkpoints = await listCheckpoints()
    // Fetching takes time; without this check the list could land in another conversation.
    if (!isStillHere(store)) return
    if (checkpoints.length === 0) return now().appendAside(t('slash.rewind.empty'))
    const listed = checkpoints.slice(0, LISTED).map(({ label, at, fileCount }, index) => {
      const time = new Date(at).toLocaleString(settings.language)
      // Relies on the list coming newest first, as does the cut above.
      const latest = index === 0 ? ` (${t('slash.rewind.latest')})` : ''
      return `• ${label} — ${time} · ${t('slash.rewind.files', null, { n: fileCount })}${latest}`
    })
    const title = `⏪ ${t('slash.rewind.list', null, { n: checkpoints.length })}`
    now().appendAside([title, ...listed, t('slash.rewind.pick')].join('\n'))
    change({ rewindPicker: checkpoints })
  } catch {
    now().notify(t('slash.rewind.failed'))
  }
}
