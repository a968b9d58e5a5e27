/*
 * Runs showDemo with fake timers and a faked bridge, then reads what it left in the store. The
 * bridge describes a home with onboarding still to do, so the workspace screens have to get past
 * the welcome by themselves. One test stops the clock midway to disturb the demo while it settles.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { fakeBridge } from '../../test/support/page/fakeBridge.ts'
import { useAppStore } from '../store/appStore.ts'
import { PAGE_DEFAULT_SETTINGS } from '../store/state.ts'
import { showDemo } from './demo.ts'

const store = useAppStore.getState

beforeEach(() => {
  vi.useFakeTimers()
  fakeBridge.answer({
    getSettings: () => ({ ...PAGE_DEFAULT_SETTINGS, onboardingDone: false }),
    saveSettings: () => undefined,
    listSessions: () => [],
    workspaceSet: () => true,
    readDir: () => null,
    readFile: () => 'export {}',
  })
})
afterEach(() => {
  vi.useRealTimers()
})

async function show(screen: string): Promise<void> {
  const shown = showDemo(screen, 'ar', () => {})
  // The timers run before the promise is awaited: showDemo sits in its pauses until then, and
  // awaiting it first would hang.
  await vi.runAllTimersAsync()
  await shown
}

// The step is kept between 1 and 5: 9 becomes 5, while 0 and a missing number both become 1.
test.each([
  ['onboard', '1'],
  ['onboard-3', '3'],
  ['onboard-9', '5'],
  ['onboard-0', '1'],
])('%s opens the welcome at step %s', async (screen, step) => {
  await show(screen)
  expect(localStorage.getItem('varova.onboarding.step')).toBe(step)
  expect(store().onboardingOpen).toBe(true)
})

test('a screen of the workspace lies over the demo conversation, also in a home that was never used', async () => {
  await show('ws-settings')
  expect(store()).toMatchObject({
    workspace: '/tmp/varova-demo-workspace',
    activeTab: '/tmp/varova-demo-workspace/src/signup.ts',
    session: { title: 'Add signup validation', messages: { length: 7 } },
    settingsOpen: true,
    settingsSection: 'general',
    onboardingOpen: false,
  })
  expect(fakeBridge.calls('saveSettings')).toEqual([[{ recentPaths: ['/tmp/varova-demo-workspace'] }]])
})

test('a fresh conversation that comes late gives way to the demo, one with words does not', async () => {
  const shown = showDemo('ws', 'en', () => {})
  // The demo is set after 400 + 2600 = 3000 ms, and the first check for a lost conversation comes
  // at 3700. It is taken away at 3100, and by 3800 it has to be back.
  await vi.advanceTimersByTimeAsync(3100)
  expect(store().session?.id).toBe('demo-session')
  useAppStore.setState({ session: null })
  await vi.advanceTimersByTimeAsync(700)
  expect(store()).toMatchObject({ session: { id: 'demo-session' }, activeTab: null })
  await vi.runAllTimersAsync()
  await shown
})
