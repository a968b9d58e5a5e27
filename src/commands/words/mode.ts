import { PERMISSION_MODES } from '../../../shared/run/vocabulary.ts'
import { makeTranslator } from '../../i18n/translator.ts'
import { nextInCycle } from '../../lib/cycle.ts'
import type { AppStore } from '../../store/appStore.ts'

/** The next permission mode. What holds now is said: one step leads to full access. */
export function run({ setMode, notify, settings }: AppStore): void {
  const mode = nextInCycle(PERMISSION_MODES, settings.permissionMode)
  setMode(mode)
  notify(makeTranslator(settings.language)(`palette.mode.${mode}`, `Permission mode: ${mode}`))
}
