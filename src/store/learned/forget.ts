import { isRecord } from '../../../shared/base/isRecord.ts'
import { addTexts } from '../../i18n/dictionary.ts'
import dna from '../../i18n/tables/dna.json'
import { makeTranslator } from '../../i18n/translator.ts'
import { confirmed } from '../../lib/confirm.ts'
import { errorTextOf } from '../../lib/errors.ts'
import type { AppStore } from '../appStore.ts'
import { ask } from '../bridge.ts'

addTexts(dna)

/** Clears what was learned in this folder, if the user means it. */
export const forgetWorkspace = (store: AppStore): Promise<void> =>
  forget(store, 'dna.forgetConfirmWs', 'dna.forgotWs', () => forgetFolder(store.workspace))

/** Clears all that was learned of the user, here and in every folder. */
export const forgetAll = (store: AppStore): Promise<void> =>
  forget(store, 'dna.forgetConfirmAll', 'dna.forgotAll', async () => {
    if (store.workspace) await forgetFolder(store.workspace)
    const answer = await ask('dnaClear', 'all')
    if (isRecord(answer) && answer.cleared === false) throw new Error('')
  })

async function forget(
  { loadDna, notify, settings }: AppStore,
  question: string,
  done: string,
  clear: () => Promise<void>,
): Promise<void> {
  const t = makeTranslator(settings.language)
  if (!confirmed(t(question))) return
  try {
    await clear()
    notify(t(done))
  } catch (error) {
    notify([t('misc.error'), errorTextOf(error)].filter(Boolean).join(': '))
  }
  await loadDna()
}

/** Its layer over the user model, and what conversations have left in its snapshot and its memory. */
export async function forgetFolder(folder: string): Promise<void> {
  const { ok, error } = await ask('secClearMemory', folder)
  if (!ok) throw new Error(error)
}
