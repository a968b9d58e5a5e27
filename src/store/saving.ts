import type { Bilingual } from '../i18n/dictionary.ts'
import { isolated } from '../i18n/translator.ts'
import { errorTextOf } from '../lib/errors.ts'
import type { AppStore } from './appStore.ts'
import { inLanguage } from './tell.ts'

/** What the user reads as long as their work cannot be put on the disk, such as the value of `saveFault`. */
export function saveFaultOf(get: () => AppStore, what: Bilingual, error: unknown): string {
  const text = errorTextOf(error)
  const [, known] = REASONS.find(([code]) => code.test(text)) ?? []
  const reason = known ?? { en: isolated(text), ar: isolated(text) }
  return inLanguage(get, { en: `${what.en}: ${reason.en}`, ar: `${what.ar}: ${reason.ar}` })
}

const REASONS: readonly [RegExp, Bilingual][] = [
  [/\b(?:ENOSPC|EDQUOT|EFBIG)\b/, { en: 'the disk is full', ar: 'القرص ممتلئ' }],
  [/_OUTSIDE_WORKSPACE\b/, { en: 'its folder is not open', ar: 'مجلده ليس مفتوحاً' }],
]
