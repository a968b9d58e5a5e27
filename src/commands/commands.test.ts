/*
 * Checks the ways to a command: a pressed key, a word typed as a message, and its id. The lookups
 * are tried by themselves first. The later tests go through runCommand or sendMessage and read the
 * store, because a command that is found may still be refused, when its surface is missing or it
 * makes no sense at the moment.
 */
import { expect, test } from 'vitest'
import { openConversation, rows } from '../../test/support/page/conversation.ts'
import { fakeBridge } from '../../test/support/page/fakeBridge.ts'
import { useAppStore } from '../store/appStore.ts'
import { capsOf, commandOf, pressedCommand } from './find.ts'
import { isOffered, runCommand } from './run.ts'
import { COMMANDS, type CommandId } from './table.ts'

const store = useAppStore.getState

// New conversation and save want the small letter: a capital is refused even without Shift, as
// Caps Lock would write it. Search wants Shift held, while the palette opens with or without it.
test.each<[KeyboardEventInit, string | undefined]>([
  [{ key: 'K', ctrlKey: true, shiftKey: true }, 'togglePalette'],
  [{ key: 'n', ctrlKey: true }, 'newSession'],
  [{ key: 'N', ctrlKey: true, shiftKey: true }, undefined],
  [{ key: 's', metaKey: true }, 'saveAll'],
  [{ key: 'S', metaKey: true }, undefined],
  [{ key: 'f', ctrlKey: true }, undefined],
  [{ key: 'F', ctrlKey: true, shiftKey: true }, 'toggleSearch'],
  [{ key: 's' }, undefined],
  // The same keys while the keyboard writes Arabic.
  [{ key: 'س', code: 'KeyS', ctrlKey: true }, 'saveAll'],
  [{ key: 'س', code: 'KeyS', ctrlKey: true, shiftKey: true }, undefined],
  // What the keyboard writes counts, not where its keys lie.
  [{ key: 'k', code: 'KeyV', ctrlKey: true }, 'togglePalette'],
])('the key %o: %s', (key, command) => {
  expect(pressedCommand(new KeyboardEvent('keydown', key))).toBe(command)
})

// The word ends at white space, a line break included, and its case doesn't matter. The argument
// loses the blanks around it and keeps those within. A longer word such as "/compactor" is not cut
// down to one that exists.
test.each([
  ['/Model  gpt-5.5 mini ', { id: 'switchModel', argument: 'gpt-5.5 mini' }],
  ['/compact\nplease', { id: 'compact', argument: 'please' }],
  ['/compactor', undefined],
  ['/', undefined],
  ['compact', undefined],
])('the message %j: %o', (text, command) => {
  expect(commandOf(text)).toEqual(command)
})

test('no key and no word means two commands', () => {
  const all = Object.values(COMMANDS)
  // Shift is part of the entry, so "f true" and "f undefined" count as different keys. Commands
  // without keys add nothing.
  const keys = all.flatMap(({ keys }) => (keys ? [`${keys.key} ${keys.shift}`] : []))
  const words = all.flatMap(({ slash }) => slash ?? [])
  // A set drops duplicates, so its size falls below the length of the list as soon as two commands
  // share an entry.
  expect([new Set(keys).size, new Set(words).size]).toEqual([keys.length, words.length])
})

test.each<[CommandId, string | undefined]>([
  ['toggleSearch', 'Ctrl+Shift+F'],
  ['newSession', 'Ctrl+N'],
  ['toggleTerminal', 'Ctrl+`'],
  ['undo', undefined],
])('the caps of %s: %s', (id, caps) => {
  expect(capsOf(id)).toBe(caps)
})

test('a command is not offered without its surface, nor while it makes no sense', async () => {
  // Two reasons to refuse at once: the settings have no surface here, and the run rules out
  // compacting.
  useAppStore.setState({ surfaces: ['palette'], running: true })
  const commands: CommandId[] = ['openSettings', 'compact', 'openPalette']
  expect(commands.filter((id) => isOffered(id, store()))).toEqual(['openPalette'])
  // Calling a command directly doesn't get round the missing surface: the settings stay closed.
  await runCommand('openSettings', store())
  await runCommand('openPalette', store())
  expect(store()).toMatchObject({ settingsOpen: false, paletteOpen: true })
})

test('a typed word whose surface is missing says so, and nothing else happens', async () => {
  openConversation()
  useAppStore.setState({ surfaces: [] })
  // The page deals with the word itself: no row is added and the agent is not called, even with
  // text after the word. The notice writes the word small, however it was typed.
  expect(await store().sendMessage('/Terminal now')).toBe(true)
  expect(store()).toMatchObject({ notice: '/terminal is not available yet.', terminalOpen: false })
  expect([rows(), fakeBridge.calls('agentRun')]).toEqual([[], []])
})

test('/mode goes round, and says what holds now', async () => {
  const said = []
  // Each step is awaited and its notice read before the next one replaces it. The next mode
  // depends on the one that holds, so the steps can't run side by side.
  for (let step = 0; step < 4; step += 1) {
    await store().sendMessage('/mode')
    said.push(store().notice)
  }
  expect(said.map((notice) => notice?.replace('Permission mode: ', ''))).toEqual([
    'Auto-edit',
    'Full access',
    'plan',
    'Ask',
  ])
})
