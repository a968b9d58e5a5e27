/*
 * Checks how the store's settings actions merge a patch, when they hand settings to the bridge and
 * what they put on the document. The tests drive the app store directly, then read its state, the
 * document element or the calls recorded by the fake bridge. A save needs `settingsLoaded`, so a
 * test that expects one sets the flag or runs `reloadSettings` first.
 */
import { expect, test } from 'vitest'
import { fakeBridge } from '../../test/support/page/fakeBridge.ts'
import { useAppStore } from './appStore.ts'
import { PAGE_DEFAULT_SETTINGS } from './state.ts'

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
  // The whole merged settings go out, not the patch.
  expect(fakeBridge.calls('saveSettings')).toEqual([[store().settings]])
})

test('before the stored settings have arrived, a change is shown but not saved', () => {
  fakeBridge.answer({ saveSettings: () => null })
  store().setLang('ar')
  expect(document.documentElement).toMatchObject({ lang: 'ar', dir: 'rtl' })
  expect(fakeBridge.calls('saveSettings')).toEqual([])
})

test('what the main half has stored by itself survives the next change', async () => {
  fakeBridge.answer({
    getSettings: () => ({ language: 'ar', memory: 'imported', theme: 'soft' }),
    saveSettings: () => null,
  })
  await store().reloadSettings()
  // Reading alone writes nothing back, though 'soft' has just become 'follow' in the store.
  expect(fakeBridge.called()).toEqual(['getSettings'])
  store().setMode('plan')
  expect(fakeBridge.calls('saveSettings')[0]?.[0]).toMatchObject({
    language: 'ar',
    memory: 'imported',
    theme: 'follow',
    permissionMode: 'plan',
  })
})

// 'sepia' is not offered, so it counts as 'follow' and gets the same successor, 'light'.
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
  // Stands for the shell's choice, which `applyDoc` must not overwrite with the word "follow".
  document.documentElement.dataset.theme = 'light'
  store().updateSettings({ theme: 'follow' })
  expect(document.documentElement.dataset.theme).toBe('light')
  store().updateSettings({ theme: 'midnight' })
  expect(document.documentElement.dataset.theme).toBe('midnight')
})
