import { expect, test } from 'vitest'
import { useAppStore } from '../store/appStore.ts'
import { pressedCommand, typedCommand } from './find.ts'
import { isOffered, runCommand } from './run.ts'
import { COMMANDS } from './table.ts'

const store = useAppStore.getState

test.each<[KeyboardEventInit, string | undefined]>([
  [{ key: 'K', ctrlKey: true, shiftKey: true }, 'togglePalette'],
  [{ key: 'n', ctrlKey: true }, 'newSession'],
  [{ key: 'N', ctrlKey: true, shiftKey: true }, undefined],
  [{ key: 's', metaKey: true }, 'saveAll'],
  [{ key: 'S', metaKey: true }, undefined],
  [{ key: 'f', ctrlKey: true }, undefined],
  [{ key: 'F', ctrlKey: true, shiftKey: true }, 'openSearch'],
  [{ key: 's' }, undefined],
  // The same keys while the keyboard writes Arabic.
  [{ key: 'س', code: 'KeyS', ctrlKey: true }, 'saveAll'],
  [{ key: 'س', code: 'KeyS', ctrlKey: true, shiftKey: true }, undefined],
  // What the keyboard writes counts, not where its keys lie.
  [{ key: 'k', code: 'KeyV', ctrlKey: true }, 'togglePalette'],
])('the key %o: %s', (key, command) => {
  expect(pressedCommand(new KeyboardEvent('keydown', key))).toBe(command)
})

test.each([
  ['/Model  gpt-5.5 mini ', { id: 'switchModel', argument: 'gpt-5.5 mini' }],
  ['/compact\nplease', { id: 'compact', argument: 'please' }],
  ['/compactor', undefined],
  ['/', undefined],
  ['compact', undefined],
])('the message %j: %o', (text, command) => {
  expect(typedCommand(text)).toEqual(command)
})

test('no key and no word means two commands', () => {
  const all = Object.values(COMMANDS)
  const keys = all.flatMap(({ keys }) => (keys ? [`${keys.key} ${keys.shift}`] : []))
  const words = all.flatMap(({ slash }) => slash ?? [])
  expect([new Set(keys).size, new Set(words).size]).toEqual([keys.length, words.length])
})

test('a command without its surface does nothing, nor does one that makes no sense now', async () => {
  useAppStore.setState({ surfaces: ['palette'], running: true })
  expect([isOffered('openSettings', store()), isOffered('compact', store())]).toEqual([false, false])
  await runCommand('openSettings', store())
  await runCommand('openPalette', store())
  expect(store()).toMatchObject({ settingsOpen: false, paletteOpen: true })
})
