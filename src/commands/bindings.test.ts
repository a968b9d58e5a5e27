/*
 * Checks how a key press becomes an action: first the name of the combination, then which stored
 * keys are accepted, then the dispatcher as a whole. For the last, presses go to the window, and
 * the tests look at whether the press was taken and what changed in the store. The dispatcher is a
 * key layer, so it is installed before each test and ended after it.
 */
import { afterEach, beforeEach, expect, test } from 'vitest'
import { fakeBridge } from '../../test/support/page/fakeBridge.ts'
import { pushKeyLayer } from '../lib/keyLayers.ts'
import { useAppStore } from '../store/appStore.ts'
import { effectiveShortcut, installShortcutDispatcher, keyComboOf } from './bindings.ts'

const store = useAppStore.getState
const bind = (shortcuts: Record<string, string>) => store().updateSettings({ shortcuts })

/** Whether someone has taken it. */
function press(init: KeyboardEventInit): boolean {
  // It has to be cancelable: defaultPrevented would otherwise stay false even for a press that is
  // taken.
  const event = new KeyboardEvent('keydown', { cancelable: true, ...init })
  dispatchEvent(event)
  return event.defaultPrevented
}

let end = () => {}
beforeEach(() => {
  fakeBridge.answer({ saveSettings: (settings) => settings })
  // Stopping the run shows as `running` turning false, with no agent behind it.
  useAppStore.setState({ running: true, abortAgent: async () => useAppStore.setState({ running: false }) })
  end = installShortcutDispatcher()
})
afterEach(() => end())

// A press has no name when it writes a letter, only holds a modifier, or comes with AltGraph, as
// "@" does here although Ctrl and Alt count as held.
test.each<[KeyboardEventInit, string | undefined]>([
  [{ key: 'L', ctrlKey: true, shiftKey: true }, 'Ctrl+Shift+L'],
  [{ key: 'l', metaKey: true, altKey: true }, 'Ctrl+Alt+L'],
  [{ key: 'F9' }, 'F9'],
  [{ key: 'F5', shiftKey: true }, 'Shift+F5'],
  [{ key: ' ', altKey: true }, 'Alt+Space'],
  [{ key: 'a' }, undefined],
  [{ key: 'A', shiftKey: true }, undefined],
  [{ key: 'Control', ctrlKey: true }, undefined],
  [{ key: '@', code: 'KeyQ', ctrlKey: true, altKey: true, modifierAltGraph: true }, undefined],
  // An Arabic keyboard, which has a comma and brackets where others have letters.
  [{ key: 'ى', code: 'KeyN', ctrlKey: true }, 'Ctrl+N'],
  [{ key: 'و', code: 'Comma', ctrlKey: true }, 'Ctrl+,'],
  [{ key: '/', code: 'KeyL', ctrlKey: true, shiftKey: true }, 'Ctrl+Shift+L'],
  // French and German ones write Latin: what they write counts.
  [{ key: ',', code: 'KeyM', ctrlKey: true }, 'Ctrl+,'],
  [{ key: 'ö', code: 'Semicolon', ctrlKey: true }, 'Ctrl+Ö'],
])('the press %o: %s', (init, keys) => {
  expect(keyComboOf(new KeyboardEvent('keydown', init))).toBe(keys)
})

// Shift alone is accepted only with a function key, so "Shift+S" falls back to the default just as
// blanks do.
test.each([
  [' F9 ', 'F9'],
  ['  ', 'Ctrl+.'],
  ['s', 'Ctrl+.'],
  ['Shift+S', 'Ctrl+.'],
])('the stored keys %j count as %s', (stored, keys) => {
  expect(effectiveShortcut({ 'stop-run': stored }, 'stop-run')).toBe(keys)
})

test('an action hears its own keys, and no longer the usual ones', () => {
  bind({ 'stop-run': 'F9' })
  expect([press({ key: '.', ctrlKey: true }), store().running]).toEqual([false, true])
  expect([press({ key: 'F9' }), store().running]).toEqual([true, false])
  // Without a run there is nothing to stop, and the key stays taken.
  expect(press({ key: 'F9' })).toBe(true)
})

test('held down, a key does its work once', () => {
  const { theme } = store().settings
  press({ key: 't', ctrlKey: true, altKey: true })
  const next = store().settings.theme
  // The repeat is still taken but runs nothing, so the theme stays the one that the first press
  // chose.
  expect(press({ key: 't', ctrlKey: true, altKey: true, repeat: true })).toBe(true)
  expect([next === theme, store().settings.theme]).toEqual([false, next])
})

test('chosen keys come before the usual ones of another action', () => {
  // By default these keys belong to toggle-theme, which stands above stop-run. Chosen keys are
  // looked for among all actions first, so the order doesn't matter here.
  bind({ 'stop-run': 'Ctrl+Alt+T' })
  press({ key: 't', ctrlKey: true, altKey: true })
  expect(store().running).toBe(false)
})

test('the keys that the window hears by itself are left to it', () => {
  // Both are stock defaults, which actionOf passes over, so the dispatcher doesn't take them.
  expect([press({ key: 'n', ctrlKey: true }), press({ key: ',', ctrlKey: true })]).toEqual([false, false])
})

test('whatever lies above is asked first', () => {
  // A layer that is pushed later is asked before the dispatcher, and its "take" keeps the press
  // from it: the run goes on.
  const close = pushKeyLayer(() => 'take')
  press({ key: '.', ctrlKey: true })
  close()
  expect(store().running).toBe(true)
})
