/*
 * Checks where the program's records are kept: earlier ones are taken over, a desktop without
 * application data is left alone, and a folder that cannot be made ends the start. Each test gets
 * a temporary folder as application data, and a replaced `setUserData` notes in `pinned` which
 * folder was chosen.
 */
import { mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createHeadlessPlatform } from '../platform/headless.ts'
import { setPlatform } from '../platform/index.ts'
import { pinStableUserData, refuseWithoutUserData } from './userData.ts'

/**
 * Read by the platform at each call, so a test may change it after the setup.
 */
let appData: string
let pinned: string | undefined

beforeEach(() => {
  appData = mkdtempSync(join(tmpdir(), 'appdata-'))
  const headless = createHeadlessPlatform()
  setPlatform({
    ...headless,
    paths: { ...headless.paths, appData: () => appData },
    setUserData: (folder) => {
      pinned = folder
    },
  })
})
afterEach(() => {
  setPlatform(createHeadlessPlatform())
  rmSync(appData, { recursive: true })
})

function put(path: string, text: string): void {
  mkdirSync(dirname(join(appData, path)), { recursive: true })
  writeFileSync(join(appData, path), text)
}
const read = (path: string) => readFileSync(join(appData, path), 'utf8')

// Where two old folders hold the same file, `Varova` wins over `varova`. What already lies in
// `VAVEDI` stays, as `notes.txt` shows.
test('the records of an earlier version are taken over once, and nothing is overwritten', () => {
  put('Varova/settings.json', 'old')
  put('Varova/sessions/a.json', 'old')
  put('Varova/notes.txt', 'old')
  put('varova/settings.json', 'older')
  put('VAVEDI/notes.txt', 'mine')
  pinStableUserData()
  expect(pinned).toBe(join(appData, 'VAVEDI'))
  expect(['settings.json', 'sessions/a.json', 'notes.txt'].map((file) => read(`VAVEDI/${file}`))).toEqual([
    'old',
    'old',
    'mine',
  ])

  put('VAVEDI/settings.json', 'mine')
  // A record that turns up in the old folder after the first run is not fetched any more.
  put('Varova/sessions/b.json', 'old')
  pinStableUserData()
  expect(read('VAVEDI/settings.json')).toBe('mine')
  expect(() => read('VAVEDI/sessions/b.json')).toThrow()
})

test('without application data the desktop keeps its own folder', () => {
  // Still holds the folder of the test before, which would hide that nothing was pinned.
  pinned = undefined
  put('file', '')
  // A path below a plain file can never become a folder.
  appData = join(appData, 'file')
  pinStableUserData()
  expect(pinned).toBeUndefined()
  // Put back for `afterEach`, which must remove the temporary folder itself.
  appData = dirname(appData)
})

// Node.js itself never returns from making a folder down there.
test('a home that can hold nothing ends the start with the reason', async () => {
  const headless = createHeadlessPlatform()
  const errorBox = vi.fn(async () => {})
  // The real one never returns, but this one does, so that the test can go on and look at the
  // code.
  const exit = vi.fn() as unknown as (code: number) => never
  const paths = { ...headless.paths, userData: () => '/proc/nobody/.config/VAVEDI' }
  setPlatform({ ...headless, paths, errorBox, exit })
  await refuseWithoutUserData()
  expect(errorBox).toHaveBeenCalledWith(
    expect.any(String),
    expect.stringContaining('/proc/nobody/.config/VAVEDI'),
  )
  expect(exit).toHaveBeenCalledWith(1)
})
