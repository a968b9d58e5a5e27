/*
 * Renders a small component and checks that language and numerals act on it separately: the first
 * changes the word, the second the digits.
 */
import { act, render } from '@testing-library/react'
import { afterEach, expect, test } from 'vitest'
import { useNumerals, useT, useTextSettings } from './hooks.ts'

// With `true` the state is replaced, not merged, so nothing that a test has set reaches the next.
afterEach(() => useTextSettings.setState(useTextSettings.getInitialState(), true))

function Tokens() {
  const t = useT()
  const digits = useNumerals()
  return `${digits(12)} ${t('sb.tokens')}`
}

test('a shown text follows the language, its numbers follow the digits', () => {
  const { container } = render(<Tokens />)
  expect(container.textContent).toBe('12 tokens')
  act(() => useTextSettings.setState({ language: 'ar' }))
  expect(container.textContent).toBe('12 رمز')
  act(() => useTextSettings.setState({ numerals: 'arabic' }))
  expect(container.textContent).toBe('١٢ رمز')
})
