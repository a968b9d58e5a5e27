import type { Text } from '../i18n/dictionary.ts'
import {
  makeTranslator,
  pickLang,
  type Translate,
  toArabicIndicDigits,
  toWesternDigits,
} from '../i18n/translator.ts'
import { useAppStore } from '../store/appStore.ts'

/** The texts of the interface. A new function on every render: keep it out of dependency lists. */
export const useT = (): Translate => makeTranslator(useAppStore((s) => s.settings.language))

/** For parts that are handed their texts. */
export function useText(): (text: Text) => string {
  const language = useAppStore((s) => s.settings.language)
  return (text) => (typeof text === 'string' ? makeTranslator(language)(text) : pickLang(language, text))
}

/** Numbers in the digits that the user chose, whatever the language and whatever a text was written with. */
export function useNumerals(): (value: unknown) => string {
  return useAppStore((s) => s.settings.numerals) === 'arabic' ? toArabicIndicDigits : toWesternDigits
}
