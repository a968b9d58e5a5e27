/*
 * Checks slash commands from the files on disk to the meaning of a message. Real files are laid
 * out in two temporary folders, one for the user and one for a workspace, and then listed,
 * described, expanded and dispatched.
 */
import { mkdirSync, symlinkSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { tempFolder } from '../../test/support/tempFolder.ts'
import { describe, dispatchSlashCommand, expandCommand, listSlashCommands } from './slash.ts'

/** Command files of the user and of a workspace. */
function commands(files: { user?: Record<string, string>; workspace?: Record<string, string> }) {
  const [home, workspace] = [tempFolder(), tempFolder()]
  vi.stubEnv('VAROVA_HOME', home)
  const put = (folder: string, given: Record<string, string> = {}) => {
    for (const [name, text] of Object.entries(given)) {
      const path = join(folder, name)
      mkdirSync(dirname(path), { recursive: true })
      writeFileSync(path, text)
    }
  }
  put(join(home, 'commands'), files.user)
  put(join(workspace, '.varova/commands'), files.workspace)
  return { home, workspace }
}

// "Deploy.md" has a capital and "a.txt" another ending, so their names rule them out. "folder.md"
// is a folder: its name fits, but it can't be read as a file. The empty "clean.md" is listed
// without a description.
test('the files of both folders are listed by name, those of the workspace first', () => {
  const { home, workspace } = commands({
    user: { 'ship.md': '# Mine', 'clean.md': '', 'Deploy.md': 'x', 'a.txt': 'x', 'folder.md/x': '' },
    workspace: { 'ship.md': '\n# Ship it\n\nShip $1' },
  })
  const elsewhere = join(tempFolder(), 'notes')
  writeFileSync(elsewhere, 'secret')
  symlinkSync(elsewhere, join(home, 'commands/linked.md'))
  // The same target as the user's link, but a workspace must not reach outside itself, so this one
  // is missing from the list.
  symlinkSync(elsewhere, join(workspace, '.varova/commands/stolen.md'))

  expect(listSlashCommands(workspace)).toEqual([
    { name: 'clean', source: 'user', path: join(home, 'commands/clean.md') },
    { name: 'linked', source: 'user', path: join(home, 'commands/linked.md'), description: 'secret' },
    {
      name: 'ship',
      source: 'workspace',
      path: join(workspace, '.varova/commands/ship.md'),
      description: 'Ship it',
    },
  ])
  expect(listSlashCommands().map(({ name }) => name)).toEqual(['clean', 'linked', 'ship'])
})

// A lone "#" stays, since a heading's marks go only with white space behind them. 150 letters
// become 99 and an ellipsis, which is 100.
test.each([
  ['# Release checklist\nx', 'Release checklist'],
  ['\n#\n', '#'],
  [' \n', undefined],
  ['x'.repeat(150), `${'x'.repeat(99)}…`],
])('%j is described as %j', (text, description) => {
  expect(describe(text)).toBe(description)
})

// Places have one digit, so "$10" is "$1" with a 0 behind it. What replaces $ARGUMENTS is searched
// for places again: the typed "$2 x" has "x" as its second word and becomes "x x". "$&" stays as
// typed, having no special meaning in what a function returns.
test.each([
  ['Ship $1 to $2: $ARGUMENTS', 'api  prod', 'Ship api to prod: api  prod'],
  ['Ship $1 to $2: $ARGUMENTS', '', 'Ship  to : '],
  ['$10 $0', 'a', 'a0 $0'],
  ['$ARGUMENTS', '$2 x', 'x x'],
  ['$ARGUMENTS', "$& $'", "$& $'"],
])('%j with %j', (body, typed, expanded) => {
  expect(expandCommand(body, typed)).toBe(expanded)
})

// A second slash makes a path, but "/usr" alone looks like a command. A task mode wins over the
// file "plan.md", a file with only white space counts as no command, and a second line makes the
// message ordinary text.
test.each([
  ['/', { kind: 'pass' }],
  ['/_x', { kind: 'pass' }],
  ['hello /x', { kind: 'pass' }],
  ['/usr/local/bin/node', { kind: 'pass' }],
  [
    '/usr',
    { kind: 'unknown', command: 'usr', notice: expect.stringMatching(/^Unknown command \/usr .*\nأمر/) },
  ],
  ['/blank', { kind: 'unknown', command: 'blank' }],
  ['/PLAN refactor it', { kind: 'task-mode', taskMode: 'plan' }],
  ['/Ship api', { kind: 'custom', command: 'ship', expanded: 'Ship api' }],
  ['/ship api\nnow', { kind: 'pass' }],
])('the message %j', (raw, expected) => {
  const { workspace } = commands({ workspace: { 'ship.md': 'Ship $1', 'blank.md': ' \n', 'plan.md': 'x' } })
  expect(dispatchSlashCommand({ raw, workspace })).toMatchObject(expected)
})
