/*
 * Renders one small component on the app store and checks that its word changes with the language,
 * while its digits change only with the numerals setting.
 */
import { act, render } from '@testing-library/react'
import { expect, test } from 'vitest'
import { useAppStore } from '../store/appStore.ts'
import { useNumerals, useT } from './useT.ts'

function Tokens() {
  const t = useT()
  const digits = useNumerals()
  // The second number comes in Arabic-Indic digits, so western output has to be converted too, not
  // just passed through.
  return `${digits(12)} ${t('sb.tokens')} ${digits('٠٧')}`
}

test('a shown text follows the language, its numbers follow the digits', () => {
  const { container } = render(<Tokens />)
  expect(container.textContent).toBe('12 tokens 07')
  act(() => useAppStore.getState().setLang('ar'))
  expect(container.textContent).toBe('12 رمز 07')
  act(() => useAppStore.getState().updateSettings({ numerals: 'arabic' }))
  expect(container.textContent).toBe('١٢ رمز ٠٧')
})
