import { useAppStore } from '../store/appStore.ts'
import { makeTranslator, type Translate, toArabicIndicDigits } from './translator.ts'

/** The texts of the interface. A new function on every render: keep it out of dependency lists. */
export const useT = (): Translate => makeTranslator(useAppStore((s) => s.settings.language))

/** Numbers in the digits that the user chose, whatever the language. */
export function useNumerals(): (value: unknown) => string {
  return useAppStore((s) => s.settings.numerals) === 'arabic' ? toArabicIndicDigits : String
}
