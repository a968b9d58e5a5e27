/*
 * Runs the view actions on the real store, with local storage and faked timers, to pin down the
 * limits on widths, notices and remarks.
 */
import { expect, test, vi } from 'vitest'
import { useAppStore } from './appStore.ts'
import { readChatWidth } from './state/view.ts'

const store = useAppStore.getState

test.each([
  ['100', 320],
  ['1000', 720],
  ['500.6', 501],
  ['0', 400],
  ['-5', 400],
  ['wide', 400],
  [null, 400],
])('a stored chat width of %s gives %s', (stored, width) => {
  if (stored !== null) localStorage.setItem('varova.chatWidth', stored)
  expect(readChatWidth()).toBe(width)
})

test('the chat width outlives the page', () => {
  store().setChatWidth(719.6)
  expect(store().chatWidth).toBe(720)
  expect(localStorage.getItem('varova.chatWidth')).toBe('720')
})

test('a notice goes after its time and leaves a newer one alone', () => {
  vi.useFakeTimers()
  store().notify('first')
  vi.advanceTimersByTime(2000)
  store().notify('first')
  store().notify('second')
  // The clock now stands at 3500 ms, when the timer of "first" fires and finds another text.
  // "second" began at 2000, so it goes at 5500.
  vi.advanceTimersByTime(1500)
  expect(store().notice).toBe('second')
  vi.advanceTimersByTime(2000)
  expect(store().notice).toBe(null)
})

test('a remark on an artifact is cut, a blank one dropped', () => {
  store().addArtifactComment('  ')
  // The leading blank is trimmed before the cut, so 500 letters remain, not 499.
  store().addArtifactComment(` ${'a'.repeat(600)}`)
  expect(store().artifactComments).toEqual(['a'.repeat(500)])
})
