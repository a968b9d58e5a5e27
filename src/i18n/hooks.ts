import { create } from 'zustand'
import { makeTranslator, type Translate, toArabicIndicDigits } from './translator.ts'

type TextSettings = { language: string; numerals: string }

/** The two settings that texts depend on. The page's store writes them whenever its settings change. */
export const useTextSettings = create<TextSettings>(() => ({ language: 'en', numerals: 'western' }))

/** The texts of the interface. A new function on every render: keep it out of dependency lists. */
export const useT = (): Translate => makeTranslator(useTextSettings((s) => s.language))

/** Numbers in the digits that the user chose, whatever the language. */
export function useNumerals(): (value: unknown) => string {
  return useTextSettings((s) => s.numerals) === 'arabic' ? toArabicIndicDigits : String
}
