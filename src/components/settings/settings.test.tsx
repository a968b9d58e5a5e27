/*
 * Drives the settings dialog as a user would, with the real store behind it and a fake bridge in
 * place of the desktop. A test renders SettingsModal, opens a section through the store, acts on
 * controls found by role and label, then reads either the screen or the settings in the store. All
 * page scripts are loaded once before the first test, so that opening a section can be followed at
 * once by a query without waiting. The labels in the queries are the English ones, so they depend
 * on the language in the store.
 */
import { act, fireEvent, render, screen, within } from '@testing-library/react'
import { beforeEach, expect, test } from 'vitest'
import { fakeBridge } from '../../../test/support/page/fakeBridge.ts'
import { uiStrings } from '../../i18n/dictionary.ts'
import { useToasts } from '../../lib/toasts.ts'
import { useAppStore } from '../../store/appStore.ts'
import { SettingsModal } from './SettingsModal.tsx'
import { SETTINGS_GROUPS } from './sections.tsx'

/**
 * Reads the state anew on each call. A state object kept from before a change would still show the
 * old settings.
 */
const store = () => useAppStore.getState()
/**
 * The store is changed from outside React, so act is needed to have the dialog redrawn before the
 * next line queries it.
 */
const open = (section: string) => act(() => store().setSettings(true, section))
/**
 * getByRole throws when it finds none or more than one, so this also requires exactly one heading
 * of level 2 on the screen.
 */
const title = () => screen.getByRole('heading', { level: 2 }).textContent
const switchOf = (name: string) => screen.getByRole('switch', { name })
const option = (name: string) => screen.getByRole('radio', { name })

// Before the first test: what comes later has a store and a dictionary of its own.
await Promise.all(SETTINGS_GROUPS.map(({ page }) => page.load?.()))

beforeEach(() => {
  // Marks the settings as read, since these tests put values into the store without loading them
  // first.
  useAppStore.setState({ settingsLoaded: true })
  // Saving gives back just what it was handed, so a save does not alter the values that a test
  // goes on to check.
  fakeBridge.answer({ saveSettings: (settings) => settings })
})

test('a section opens by its name, and the first one for a name that is none', () => {
  render(<SettingsModal />)
  expect(screen.queryByRole('dialog')).toBeNull()
  open('appearance')
  expect(title()).toBe('Appearance')
  open('nope')
  expect(title()).toBe('General')
  fireEvent.keyDown(window, { key: 'Escape' })
  expect(screen.queryByRole('dialog')).toBeNull()
})

test('arrows go through the list of sections without leaving it', () => {
  render(<SettingsModal />)
  open('general')
  const sections = within(screen.getByRole('navigation')).getAllByRole('button')
  // Sends the key to whatever has the focus at that moment, so each press starts from where the
  // one before it left off.
  const press = (key: string) => fireEvent.keyDown(document.activeElement ?? document.body, { key })
  act(() => sections[0]?.focus())
  press('ArrowUp')
  expect(document.activeElement).toBe(sections[0])
  press('ArrowDown')
  expect(document.activeElement).toBe(sections[1])
  act(() => sections.at(-1)?.focus())
  press('ArrowDown')
  expect(document.activeElement).toBe(sections.at(-1))
})

test.each(['en', 'ar'])('every section has its texts in %s, also when nothing answers', async (language) => {
  // Only getSettings has an answer here, and saveSettings loses the one from beforeEach. The pages
  // have to show proper texts without any data from the desktop.
  fakeBridge.answer({ getSettings: () => ({ language }), saveSettings: undefined })
  // Has to finish before the render, because it brings the language under test into the store.
  await store().reloadSettings()
  render(<SettingsModal />)
  for (const { id } of SETTINGS_GROUPS) {
    open(id)
    const dialog = screen.getByRole('dialog')
    // Takes the labels, the titles and the text nodes directly under each element. Using
    // textContent of the elements instead would join neighbouring texts, and a key inside such a
    // string would no longer match.
    const texts = [...dialog.querySelectorAll('*')].flatMap((element) => [
      element.getAttribute('aria-label'),
      element.getAttribute('title'),
      ...[...element.childNodes].map((node) => (node.nodeType === Node.TEXT_NODE ? node.textContent : null)),
    ])
    // A text is suspect if it is a known key or looks like one with at least three parts.
    // 'set.group.agent.desc' fits the pattern; 'diff.close' has only two parts and is caught only
    // if the dictionary knows it, which spares ordinary texts such as file names with one dot.
    const keys = texts.filter((text) => text && (uiStrings.has(text) || /^[a-z]\w*(\.\w+){2,}$/i.test(text)))
    // The id is the message of the assertion, so a failure in this loop tells which section it
    // was.
    expect(keys, id).toEqual([])
  }
})

test('the first change of the preview fills in its defaults', () => {
  render(<SettingsModal />)
  open('preview')
  fireEvent.click(switchOf('Show console panel'))
  expect(store().settings.preview).toEqual({
    autoDetect: true,
    deviceFrame: false,
    console: true,
    autoRefresh: true,
    zoom: 100,
    customCommand: '',
  })
  // All the defaults go out together with the change, in a single save.
  expect(fakeBridge.calls('saveSettings')).toHaveLength(1)
})

test('a text counts when its field is left, also by closing the dialog', () => {
  render(<SettingsModal />)
  open('preview')
  const field = screen.getByLabelText('Custom dev-server command')
  act(() => field.focus())
  fireEvent.change(field, { target: { value: 'make serve ' } })
  // Typing alone leaves the store untouched; the value is still only in the field.
  expect(store().settings.preview).toBeUndefined()
  fireEvent.keyDown(field, { key: 'Escape' })
  // The field had the focus when Escape closed the dialog, and its text is kept as typed, with the
  // blank at the end.
  expect(store().settings.preview?.customCommand).toBe('make serve ')
})

test('resetting the appearance keeps the width of the sidebar alone', () => {
  // Each value has its own part: the width has to survive, the zoom has to disappear, and 'off'
  // has to return to 'medium'.
  store().updateSettings({ ui: { sidebarWidth: 300, zoom: 1.1, glassLevel: 'off' } })
  render(<SettingsModal />)
  open('appearance')
  fireEvent.click(screen.getByRole('button', { name: 'Reset' }))
  expect(store().settings.ui).toEqual({
    reduceMotion: false,
    compact: false,
    glassLevel: 'medium',
    ambientGlow: true,
    chatWidth: 'cozy',
    motionSpeed: 1,
    specularEdges: true,
    sidebarWidth: 300,
  })
  expect(useToasts.getState()).toMatchObject([
    { severity: 'success', title: 'Appearance restored to defaults' },
  ])
})

test('the density is one setting on both of its pages', () => {
  render(<SettingsModal />)
  open('general')
  fireEvent.click(option('Compact'))
  open('appearance')
  expect(switchOf('Compact density').getAttribute('aria-checked')).toBe('true')
  fireEvent.click(switchOf('Compact density'))
  open('general')
  expect(option('Comfortable').getAttribute('aria-checked')).toBe('true')
})

test('the list of recent workspaces can be cleared', () => {
  store().updateSettings({ recentPaths: ['/a', '/b'] })
  render(<SettingsModal />)
  open('general')
  expect(screen.getByText('/b')).toBeTruthy()
  fireEvent.click(screen.getByRole('button', { name: 'Clear list' }))
  expect(screen.getByText('No recent workspaces')).toBeTruthy()
})

test('the common font size is that of the editor too, which says what it shows of small ones', () => {
  render(<SettingsModal />)
  open('appearance')
  fireEvent.change(screen.getByRole('slider', { name: 'Editor font size' }), { target: { value: 18 } })
  // The one slider writes both sizes, and the editor's settings get their default tab size along
  // with it.
  expect(store().settings).toMatchObject({ fontSize: 18, editor: { fontSize: 18, tabSize: 2 } })
  expect(screen.queryByText(/^Shown at/)).toBeNull()
  open('editor')
  fireEvent.change(screen.getByRole('slider', { name: 'Editor font size' }), { target: { value: 11 } })
  // The other direction does not hold: the editor's own slider leaves the common size at 18. The
  // 11 is stored as chosen although the page says that 14 is shown.
  expect(store().settings).toMatchObject({ fontSize: 18, editor: { fontSize: 11 } })
  expect(screen.getByText('Shown at 14 px')).toBeTruthy()
})

test.each([
  [false, 1],
  [true, 0],
])('a desktop with a tray (%s): closing into it is no empty promise', async (tray, remarks) => {
  fakeBridge.answer({ appMetrics: () => ({ tray }), saveSettings: (settings) => settings })
  render(<SettingsModal />)
  // The async form of act also lets the answer about the tray arrive and be drawn before the
  // remark is counted.
  await act(async () => store().setSettings(true, 'notifications'))
  expect(screen.queryAllByText(/closing ends VAVEDI/)).toHaveLength(remarks)
})

test('the tour is armed for the next start, and the dialog goes', () => {
  // Starts from true, so that the false below can only come from the click.
  store().updateSettings({ onboardingDone: true })
  render(<SettingsModal />)
  open('general')
  fireEvent.click(screen.getByRole('button', { name: 'Run tour' }))
  expect(store().settings.onboardingDone).toBe(false)
  expect(screen.queryByRole('dialog')).toBeNull()
})
