/*
 * Checks how the window's place is read, corrected and saved, using a real file in a temporary
 * folder. The platform reports one display, and its window can do nothing but be centred, so
 * `centre` shows whether a position was taken as lost.
 */
import { readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { beforeEach, expect, test, vi } from 'vitest'
import { tempFolder } from '../../../test/support/tempFolder.ts'
import { createHeadlessPlatform } from '../../platform/headless.ts'
import { type MainWindow, setPlatform } from '../../platform/index.ts'
import { boundsKeeper, keepOnScreen, loadWindowState } from './state.ts'

const DEFAULT = { width: 1480, height: 920 }
let file: string
let centre: () => void
beforeEach(() => {
  const folder = tempFolder()
  file = join(folder, 'window-state.json')
  centre = vi.fn()
  const headless = createHeadlessPlatform()
  const area = { x: 0, y: 0, width: 1920, height: 1080 }
  setPlatform({
    ...headless,
    paths: { ...headless.paths, userData: () => folder },
    window: () => ({ centre }) as Partial<MainWindow> as MainWindow,
    displays: async () => [{ bounds: area, workArea: area, scale: 1 }],
  })
})

// Bad values are replaced one by one: the width `"1200"` is text and gives the default, while
// 900.4 is rounded to 900. An `x` without a `y` gives no position.
test.each([
  ['', DEFAULT],
  ['[]', DEFAULT],
  ['null', DEFAULT],
  ['{"width":"1200","height":900.4}', { width: 1480, height: 900 }],
  ['{"width":90000,"height":1,"x":5}', { width: 16_000, height: 400 }],
  [
    '{"width":1200,"height":900,"x":-1e9,"y":7}',
    { width: 1200, height: 900, position: { x: -100_000, y: 7 } },
  ],
])('the file %s opens the window at %o', (text, state) => {
  writeFileSync(file, text)
  expect(loadWindowState()).toEqual(state)
})

// At 1919 one column of pixels is still visible. At 1920 the window starts where the display ends,
// and at -1480 its right edge lies at 0; touching isn't enough.
test.each([
  [{ x: 1919, y: 0 }, 0],
  [{ x: 1920, y: 0 }, 1],
  [{ x: -1480, y: 0 }, 1],
])('at %o it is moved into the middle %i times', async (position, times) => {
  await keepOnScreen({ ...DEFAULT, position })
  expect(centre).toHaveBeenCalledTimes(times)
})

test('the end of a burst is saved, and at the latest when the window closes', () => {
  vi.useFakeTimers()
  const keeper = boundsKeeper()
  const saved = () => JSON.parse(readFileSync(file, 'utf8')).x
  keeper.changed({ x: 1, y: 2, ...DEFAULT })
  keeper.changed({ x: 3, y: 2, ...DEFAULT })
  vi.advanceTimersByTime(500)
  expect(saved()).toBe(3)
  keeper.changed({ x: 4, y: 2, ...DEFAULT })
  // No time passes before this call, so the value has to be written by it and not by the timer.
  keeper.save()
  expect(saved()).toBe(4)
})
