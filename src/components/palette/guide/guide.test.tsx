/*
 * Renders the real guide against the store and checks its word list, its first focus and its way
 * out.
 */
import { fireEvent, render, screen } from '@testing-library/react'
import { expect, test } from 'vitest'
import { useAppStore } from '../../../store/appStore.ts'
import { CapabilityGuide } from './CapabilityGuide.tsx'

const words = () => [...document.querySelectorAll('dt')].map((word) => word.textContent)

test('the guide tells of every typed word that leads somewhere', () => {
  render(<CapabilityGuide />)
  // A set, so a word listed twice counts once; the catalogue's 43 entries must each bring a word
  // of their own.
  expect(new Set(words()).size).toBe(43)
  expect(words()).not.toContain('/undefined')
})

test('the focus begins at the way out, and Escape closes in the reader’s language', () => {
  const { settings } = useAppStore.getState()
  // setState merges only the top level, so the other settings are spread in to survive.
  useAppStore.setState({ guideOpen: true, settings: { ...settings, language: 'ar' } })
  render(<CapabilityGuide />)
  expect(screen.getByRole('dialog', { name: 'دليل الإمكانيات' })).toBeTruthy()
  expect(document.activeElement?.getAttribute('aria-label')).toBe('إغلاق')
  fireEvent.keyDown(document.body, { key: 'Escape' })
  expect(useAppStore.getState().guideOpen).toBe(false)
})
