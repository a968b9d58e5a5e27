/*
 * Runs the Linux dialogs and the key ring reader against small shell scripts that stand in for
 * zenity, kdialog and secret-tool. Each script fakes an exit code or a printed line, and the tests
 * check what the code makes of it.
 */
import { chmodSync, writeFileSync } from 'node:fs'
import { delimiter, join } from 'node:path'
import { beforeEach, expect, test, vi } from 'vitest'
import { tempFolder } from '../../../test/support/tempFolder.ts'
import type { Question } from '../types.ts'
import { linux } from './linux.ts'

let folder: string
beforeEach(() => {
  folder = tempFolder()
  vi.stubEnv('PATH', folder + delimiter + process.env.PATH)
  vi.stubEnv('XDG_CURRENT_DESKTOP', '')
})

/** Puts a program in the place of the desktop's own. */
function install(name: string, script: string): void {
  writeFileSync(join(folder, name), `#!/bin/sh\n${script}\n`)
  chmodSync(join(folder, name), 0o755)
}

const question: Question = {
  title: 'Run',
  message: 'Run "npm test"?',
  buttons: ['Cancel', 'Run', 'Run always'],
  defaultId: 1,
  cancelId: 0,
}

// With Cancel at index 0 the dialog order is [1, 2, 0]. KDialog's exit code is a position in it,
// so 1 means button 2; 254 is outside and counts as cancel.
test.each([
  ['zenity', 'exit 0', 1],
  ['zenity', 'echo Run always; exit 1', 2],
  ['zenity', 'exit 1', 0],
  ['kdialog', 'exit 0', 1],
  ['kdialog', 'exit 1', 2],
  ['kdialog', 'exit 2', 0],
  ['kdialog', 'exit 254', 0],
])('%s, "%s": button %i', async (program, script, button) => {
  vi.stubEnv('XDG_CURRENT_DESKTOP', program === 'kdialog' ? 'KDE' : '')
  install(program, script)
  expect(await linux.ask(question)).toBe(button)
})

test('a folder is what the dialog prints, nothing when it is cancelled', async () => {
  install('zenity', 'echo "/home/a b"')
  expect(await linux.pickFolder()).toBe('/home/a b')
  install('zenity', 'exit 1')
  expect(await linux.pickFolder()).toBeNull()
})

test('a closed key ring is not taken for an empty one', async () => {
  // The lookup fails without a word and the search succeeds without output: that is an empty ring.
  install('secret-tool', 'test "$1" = search')
  expect(await linux.secrets.read()).toBeNull()
  install('secret-tool', 'test "$1" = search && echo "[/1]"')
  await expect(linux.secrets.read()).rejects.toThrow('closed')
})
