import { makeTranslator } from '../../i18n/translator.ts'
import { bridgeCall } from '../../store/bridge.ts'
import type { Run } from '../command.ts'

/** Saves the whole conversation as a page that anyone can read, wherever the user wants it. */
export const run: Run = async ({ session, settings, notify, saveSessionNow }) => {
  if (!session) return
  const t = makeTranslator(settings.language)
  // The main half reads the conversation from the disk.
  await saveSessionNow()
  const answer = await bridgeCall('sessionExportHtml', session.id)
  if (answer?.ok) notify(t('chat.export.done', null, { path: answer.path }))
  else if (answer && 'canceled' in answer) notify(t('chat.export.canceled'))
  else notify(answer?.error || t('misc.error'))
}
