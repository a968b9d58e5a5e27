/*
 * Checks that settings change in the store at once, reach the disk as patches, and go back when
 * the disk refuses them. It also covers changes made during a read, the delayed save, the theme
 * cycle and what lands on the document. The fake bridge plays the main half, with answers that
 * succeed, fail or remember what was saved. Saves run on after `updateSettings` has returned, so
 * their outcome is awaited with `vi.waitFor`.
 */
import { expect, test, vi } from 'vitest'
import { fakeBridge } from '../../../test/support/page/fakeBridge.ts'
import { useAppStore } from '../appStore.ts'
import { PAGE_DEFAULT_SETTINGS } from '../state.ts'

const store = useAppStore.getState

test('a patch of one provider leaves its other members and all other providers', () => {
  fakeBridge.answer({ saveSettings: () => null })
  useAppStore.setState({
    settingsLoaded: true,
    settings: {
      ...PAGE_DEFAULT_SETTINGS,
      providers: { openai: { apiKey: 'a', baseUrl: 'https://x' }, xai: { apiKey: 'b' } },
    },
  })
  store().updateSettings({ providers: { openai: { apiKey: 'c' } } })
  expect(store().settings.providers).toEqual({
    openai: { apiKey: 'c', baseUrl: 'https://x' },
    xai: { apiKey: 'b' },
  })
  // Only the patch goes out, while the store holds the merged entry with its `baseUrl`.
  expect(fakeBridge.calls('saveSettings')).toEqual([[{ providers: { openai: { apiKey: 'c' } } }]])
})

test('before the stored settings have arrived, a change is shown but not saved', () => {
  fakeBridge.answer({ saveSettings: () => null })
  store().setLang('ar')
  expect(document.documentElement).toMatchObject({ lang: 'ar', dir: 'rtl' })
  expect(fakeBridge.calls('saveSettings')).toEqual([])
})

test.each([
  ['en', 'Your change could not be saved: \u2068EACCES\u2069'],
  ['ar', 'تعذّر حفظ تغييرك: \u2068EACCES\u2069'],
])(
  'changes that the disk refuses go back, and the user is told in %s until a save works',
  async (language, title) => {
    const stored = { language, fontSize: 14, theme: 'light' }
    fakeBridge.answer({ getSettings: () => stored, saveSettings: () => Promise.reject(new Error('EACCES')) })
    await store().reloadSettings()
    store().updateSettings({ fontSize: 15 })
    // Sent before the first save has answered, so that failure sees 1 answer for 2 sent and leaves
    // the reload to this one. The language is switched too, because the message must come in the
    // stored language, which is back only after the reload.
    store().updateSettings({ theme: 'midnight', language: language === 'ar' ? 'en' : 'ar' })
    expect(store().settings).toMatchObject({ fontSize: 15, theme: 'midnight' })
    await vi.waitFor(() => expect(store().saveFault).toBe(title))
    expect(store().settings).toMatchObject(stored)

    // A single successful save clears the fault, with no reload.
    fakeBridge.answer({ saveSettings: () => stored })
    store().updateSettings({ fontSize: 16 })
    await vi.waitFor(() => expect(store().saveFault).toBeNull())
  },
)

test.each(['updateSettings', 'updateSettingsSoon'] as const)(
  '%s while the settings are read is not undone by what was read',
  async (update) => {
    let stored = { fontSize: 14 }
    fakeBridge.answer({
      getSettings: () => stored,
      saveSettings(patch) {
        stored = { ...stored, ...patch }
      },
    })
    await store().reloadSettings()
    // Not awaited, so the change below falls between the question and its answer. The reload then
    // finds a newer save or a waiting patch, drops the 14 it was given and reads again. A waiting
    // patch is sent before that second read, which therefore brings 15.
    const reading = store().reloadSettings()
    store()[update]({ fontSize: 15 })
    await reading
    expect(store().settings.fontSize).toBe(15)
  },
)

test.each([
  ['follow', 'light'],
  ['high', 'follow'],
  ['sepia', 'light'],
])('the theme after %s is %s', (theme, next) => {
  useAppStore.setState({ settings: { ...PAGE_DEFAULT_SETTINGS, theme } })
  store().cycleTheme()
  expect(store().settings.theme).toBe(next)
})

test('"follow" leaves the theme that the shell has put on the document', () => {
  document.documentElement.dataset.theme = 'light'
  store().updateSettings({ theme: 'follow' })
  expect(document.documentElement.dataset.theme).toBe('light')
  store().updateSettings({ theme: 'midnight' })
  expect(document.documentElement.dataset.theme).toBe('midnight')
})

test('what changes with every letter is there at once, and on the disk half a second after the last', () => {
  vi.useFakeTimers()
  fakeBridge.answer({ saveSettings: () => null })
  useAppStore.setState({ settingsLoaded: true, settings: PAGE_DEFAULT_SETTINGS })
  // The letters come 400 ms apart, less than the 500 ms delay, and each one starts the timer anew.
  // So 1200 ms pass without a save.
  for (const memory of ['p', 'pn', 'pnpm']) {
    store().updateSettingsSoon({ memory })
    vi.advanceTimersByTime(400)
  }
  expect([store().settings.memory, fakeBridge.calls('saveSettings')]).toEqual(['pnpm', []])
  // An immediate change first sends what is waiting, which keeps the two saves in the order they
  // were made. The further second shows that the old timer does not send `memory` again.
  store().updateSettings({ fontSize: 15 })
  vi.advanceTimersByTime(1000)
  expect(fakeBridge.calls('saveSettings')).toEqual([[{ memory: 'pnpm' }], [{ fontSize: 15 }]])
})
