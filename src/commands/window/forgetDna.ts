import { addTexts } from '../../i18n/dictionary.ts'
import dna from '../../i18n/tables/dna.json'
import { makeTranslator } from '../../i18n/translator.ts'
import { confirmed } from '../../lib/confirm.ts'
import type { AppStore } from '../../store/appStore.ts'
import { bridgeProbe } from '../../store/bridge.ts'

addTexts(dna)

/** Clears what was learned in this folder, if the user means it. */
export async function run({ workspace, loadDna, notify, settings }: AppStore): Promise<void> {
  const t = makeTranslator(settings.language)
  if (!confirmed(t('dna.forgetConfirmWs'))) return
  const { called } = await bridgeProbe('dnaClear', 'workspace', workspace)
  if (called) notify(t('dna.forgotWs'))
  await loadDna()
}
