import type { Bilingual } from '../i18n/dictionary.ts'
import { isolated } from '../i18n/translator.ts'
import { errorTextOf } from '../lib/errors.ts'
import type { AppStore } from './appStore.ts'
import { inLanguage } from './tell.ts'

/** What the user reads as long as their work cannot be put on the disk: the value of `saveFault`. */
export function saveFaultOf(get: () => AppStore, what: Bilingual, error: unknown): string {
  const text = errorTextOf(error)
  const reason = /\b(?:ENOSPC|EDQUOT|EFBIG)\b/.test(text)
    ? { en: 'the disk is full', ar: 'القرص ممتلئ' }
    : { en: isolated(text), ar: isolated(text) }
  return inLanguage(get, { en: `${what.en}: ${reason.en}`, ar: `${what.ar}: ${reason.ar}` })
}
