/*
 * Checks the panel's width by key and its limits.
 */
import { expect, test } from 'vitest'
import { fitPanelWidth, panelWidthByKey } from './panelWidth.ts'

// From a width of 500; the most is 720, the lesser of 800 and 1000 - 280.
test.each([
  ['End', false, 720],
  ['Home', false, 320],
  ['Enter', false, 550],
  ['ArrowRight', true, 580],
  ['ArrowLeft', false, 476],
  ['Escape', false, null],
])('%s (shift %s) in a window of 1000 gives %s', (key, shiftKey, expected) => {
  expect(panelWidthByKey({ key, shiftKey }, 500, 1000)).toBe(expected)
})

// At 400 only 120 would be left, so the minimum of 320 wins.
test('the panel never takes the whole window, nor less than it needs', () => {
  expect([1600, 1000, 400].map((window) => fitPanelWidth(1500, window))).toEqual([1280, 720, 320])
})
