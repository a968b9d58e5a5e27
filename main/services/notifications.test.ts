import { beforeEach, expect, test, vi } from 'vitest'
import { tempFolder } from '../../test/support/tempFolder.ts'
import { createHeadlessPlatform } from '../platform/headless.ts'
import type { MainWindow, Notice } from '../platform/types.ts'

let shown: string[]
let focused: boolean
let permission: 'granted' | 'denied'
let notifications: typeof import('./notifications.ts')

beforeEach(async () => {
  vi.useFakeTimers()
  vi.stubEnv('VAVEDI_TEST_USERDATA', tempFolder())
  shown = []
  focused = false
  permission = 'granted'
  const { setPlatform } = await import('../platform/index.ts')
  const window = { status: async () => ({ focused }) } as Partial<MainWindow> as MainWindow
  setPlatform({
    ...createHeadlessPlatform(),
    window: () => window,
    notificationState: async () => permission,
    notify: async ({ title, body }: Notice) => {
      shown.push(`${title}: ${body}`)
      return { ok: true }
    },
  })
  notifications = await import('./notifications.ts')
})

test('the same notice comes once in fifteen seconds, and one notice in a burst', async () => {
  const { showNotification: show } = notifications
  const results = [await show('a', 'x'), await show('b', 'x')]
  vi.advanceTimersByTime(10_000)
  results.push(await show('a', 'x'), await show('b', 'x'))
  vi.advanceTimersByTime(5000)
  results.push(await show('a', 'x'))
  expect(results).toEqual([true, false, false, true, true])
})

test('a notice that could not be shown is no repetition the next time', async () => {
  permission = 'denied'
  expect(await notifications.showNotification('a', 'x')).toBe(false)
  permission = 'granted'
  expect(await notifications.showNotification('a', 'x')).toBe(true)
})

test('only a user who is elsewhere, and wants it, is called', async () => {
  focused = true
  await notifications.notifyApprovalNeeded('Run command')
  focused = false
  const { getSettings, saveSettings } = await import('./settings/store.ts')
  saveSettings({ ...getSettings(), doneNotifications: false })
  await notifications.notifyApprovalNeeded('Run command')
  expect(shown).toEqual([])
  saveSettings({ ...getSettings(), doneNotifications: true })
  await notifications.notifyScheduleDone('Nightly', false)
  expect(shown).toEqual(['Varova — schedule: Job “Nightly” failed — open the session for details'])
})
