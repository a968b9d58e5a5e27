/*
 * Picks the English or the Arabic text by the language set at the moment of the call, and shows
 * it.
 */
import type { Bilingual } from '../i18n/dictionary.ts'
import { pickLang } from '../i18n/translator.ts'
import type { AppStore } from './appStore.ts'

/** A notice in the user's language. */
export function tell(get: () => AppStore, en: string, ar: string): void {
  get().notify(inLanguage(get, { en, ar }))
}

export const inLanguage = (get: () => AppStore, texts: Bilingual): string =>
  pickLang(get().settings.language, texts)
