/*
 * Exercises key rebinding on the shortcuts settings page with real keydown events, the settings
 * window and the cheatsheet being mounted side by side. Each test starts from a newly installed
 * dispatcher, a fake bridge whose saveSettings hands back what it was given, and settings opened
 * at the shortcuts page. Buttons are found by accessible names such as "Change: New session", so a
 * changed label fails a test just as changed behaviour does.
 */
import { act, fireEvent, render, screen, within } from '@testing-library/react'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { fakeBridge } from '../../../../test/support/page/fakeBridge.ts'
import { installShortcutDispatcher } from '../../../commands/bindings.ts'
import { useAppStore } from '../../../store/appStore.ts'
import { ShortcutsOverlay } from '../../shortcuts/ShortcutsOverlay.tsx'
import { SettingsModal } from '../SettingsModal.tsx'
import { resolveSettingsSection } from '../sections.tsx'

const store = useAppStore.getState
const press = (init: KeyboardEventInit) => fireEvent.keyDown(document.body, init)
const button = (name: string) => screen.getByRole('button', { name })

// Awaited before any test runs: the render in beforeEach is synchronous, and the tests look for
// the page's buttons at once.
await resolveSettingsSection('shortcuts').page.load?.()

let end = () => {}
beforeEach(() => {
  end = installShortcutDispatcher()
  fakeBridge.answer({ saveSettings: (settings) => settings })
  act(() => store().setSettings(true, 'shortcuts'))
  render(
    <>
      <SettingsModal />
      <ShortcutsOverlay />
    </>,
  )
})
afterEach(() => end())

test('new keys are caught before anyone else hears them, and the row says whose they were', () => {
  fireEvent.click(button('Change: New session'))
  // A bare k must not end the waiting. Had it done so, the Ctrl+K that follows would open the
  // command palette.
  press({ key: 'k' })
  press({ key: 'k', ctrlKey: true })
  expect(store()).toMatchObject({ settings: { shortcuts: { 'new-session': 'Ctrl+K' } }, paletteOpen: false })
  expect(screen.getByText('Takes Ctrl+K from “Command palette”')).toBeTruthy()

  fireEvent.click(button('Reset: New session'))
  // Reset removes the override instead of storing the default keys, so the map is empty and "Reset
  // all" has nothing left to do.
  expect(store().settings.shortcuts).toEqual({})
  expect(button('Reset all')).toHaveProperty('disabled', true)
})

test('an action says who has taken its keys', () => {
  fireEvent.click(button('Change: Toggle theme'))
  press({ key: '.', ctrlKey: true })
  expect(screen.getByText('Takes Ctrl+. from “Stop the running agent”')).toBeTruthy()
  expect(screen.getByText('Ctrl+. is taken by “Toggle theme”')).toBeTruthy()
})

test('Escape ends the waiting, then closes the sheet, then the settings', () => {
  fireEvent.click(button('Change: New session'))
  press({ key: 'Escape' })
  expect(store()).toMatchObject({ settingsOpen: true, settings: { shortcuts: {} } })
  fireEvent.click(button('Show cheatsheet'))
  const sheet = screen.getByRole('dialog', { name: 'Keyboard shortcuts' })
  expect(within(sheet).getByText('Close / cancel')).toBeTruthy()
  press({ key: 'Escape' })
  expect(store()).toMatchObject({ shortcutsOpen: false, settingsOpen: true })
  press({ key: 'Escape' })
  expect(store().settingsOpen).toBe(false)
})

test('whoever goes on elsewhere can type there', () => {
  fireEvent.click(button('Change: New session'))
  fireEvent.blur(button('Cancel: New session'))
  expect(button('Change: New session')).toBeTruthy()
})
