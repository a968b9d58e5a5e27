/*
 * Calls the window's handlers directly on a headless platform whose browser and folder picker are
 * stubs. `picked` is what the next folder dialog answers, so a test sets it before the call. The
 * confine root and the platform outlive a test, which is why both are put back after each one.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createHeadlessPlatform } from '../../platform/headless.ts'
import { type MainWindow, setPlatform } from '../../platform/index.ts'
import { listAllowedRoots, setConfineRoot } from '../../services/files/roots.ts'
import { windowHandlers } from './channels.ts'

const openExternal = vi.fn(async () => ({ ok: true }) as const)
let picked: string | null = null

beforeEach(() => {
  vi.spyOn(process.stdout, 'write').mockReturnValue(true)
  setPlatform({ ...createHeadlessPlatform(), openExternal, pickFolder: async () => picked })
})
afterEach(() => {
  setConfineRoot(null)
  setPlatform(createHeadlessPlatform())
})

test.each([
  ['https://example.com/a', true],
  ['HTTP://example.com', true],
  ['file:///etc/passwd', false],
  ['mailto:someone@example.com', false],
  ['no address', false],
  [undefined, false],
])('%s opens in the browser: %s', async (url, opens) => {
  // The rows share one mock, so its count has to start anew for each address.
  openExternal.mockClear()
  expect(await windowHandlers.openExternal?.(url)).toBe(opens)
  expect(openExternal).toHaveBeenCalledTimes(opens ? 1 : 0)
})

test('the first folder picked becomes the workspace, a later one is allowed beside it', async () => {
  picked = '/projects/a'
  expect(await windowHandlers.openFolderDialog?.()).toBe('/projects/a')
  picked = '/clones'
  await windowHandlers.openFolderDialog?.()
  picked = null
  expect(await windowHandlers.openFolderDialog?.()).toBeNull()
  expect(listAllowedRoots()).toEqual(['/projects/a', '/clones'])
})

test('the button of the title bar maximises, and undoes it', async () => {
  expect(await windowHandlers.win?.('max')).toBe(false)
  const done: string[] = []
  const window = {
    // The window counts as maximised once anything has been called: the first `max` maximises, the
    // second restores.
    status: async () => ({ maximized: done.length > 0 }),
    maximize: () => done.push('maximize'),
    restore: () => done.push('restore'),
  }
  setPlatform({ ...createHeadlessPlatform(), window: () => window as unknown as MainWindow })
  expect(await windowHandlers.win?.('max')).toBe(true)
  await windowHandlers.win?.('max')
  // Plain objects inherit a `constructor`; here the name must find no action. The answer is still
  // true, because there is a window.
  expect(await windowHandlers.win?.('constructor')).toBe(true)
  expect(done).toEqual(['maximize', 'restore'])
})
