/*
 * Starts a new conversation only after a yes. The closing notice waits for newSession, so it does
 * not appear if that rejects.
 */
import { makeTranslator } from '../../i18n/translator.ts'
import { confirmed } from '../../lib/confirm.ts'
import type { AppStore } from '../../store/appStore.ts'

/** A new conversation, if the user means it. */
export async function run({ newSession, notify, settings }: AppStore): Promise<void> {
  const t = makeTranslator(settings.language)
  if (!confirmed(t('slash.clear.confirm'))) return
  await newSession()
  notify(t('slash.clear.done'))
}
