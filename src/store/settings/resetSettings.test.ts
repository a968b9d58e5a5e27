/*
 * Checks that a reset first switches the API server off, then lays the defaults over the settings,
 * and that it gives up if the server keeps running. The fake bridge stands for the main half, and
 * the store is filled with opened gates beforehand.
 */
import { expect, test } from 'vitest'
import { fakeBridge } from '../../../test/support/page/fakeBridge.ts'
import { useAppStore } from '../appStore.ts'
import { PAGE_DEFAULT_SETTINGS } from '../state.ts'
import { resetSettings } from './resetSettings.ts'

const store = useAppStore.getState
const kept = { language: 'ar', theme: 'light', onboardingDone: true, recentPaths: ['/w'] }
const open = {
  ...PAGE_DEFAULT_SETTINGS,
  ...kept,
  permissionMode: 'fullAccess' as const,
  terminalGuard: 'off',
  trustWorkspaceSkills: 'always',
  providers: { openai: { apiKey: 'a' } },
  apiServer: { enabled: true, token: 't' },
  agent: { allowModelFailover: false, allowDangerousCommands: true },
}

test('a reset closes every gate, stops the API server first, and keeps what is the own taste', async () => {
  const saved: string[] = []
  // Both answers push into one list, so it shows the order. `apiServerSet` yields undefined here,
  // which does not count as running.
  fakeBridge.answer({
    apiServerSet: () => void saved.push('server off'),
    saveSettings: () => void saved.push('settings'),
  })
  useAppStore.setState({ settingsLoaded: true, settings: open })
  await resetSettings()
  expect(saved).toEqual(['server off', 'settings'])
  const { settings } = store()
  // `providers` ends up empty because the patch names each stored id with null.
  expect(settings).toMatchObject({ ...kept, permissionMode: 'default', providers: {}, apiServer: {} })
  expect(settings.agent.allowDangerousCommands).toBeUndefined()
  expect(settings).not.toHaveProperty('terminalGuard')
  expect(settings).not.toHaveProperty('trustWorkspaceSkills')
})

test('as long as the API server goes on, nothing is reset', async () => {
  fakeBridge.answer({ apiServerSet: () => ({ running: true, error: 'EACCES' }), saveSettings: () => null })
  useAppStore.setState({ settingsLoaded: true, settings: open })
  await expect(resetSettings()).rejects.toThrow('EACCES')
  // The very same object: the error came before `updateSettings` could replace it.
  expect(store().settings).toBe(open)
})
