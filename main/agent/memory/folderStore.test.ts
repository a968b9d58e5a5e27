/*
 * Exercises the folder store and the consent check on real temporary folders, with real git
 * repositories and symlinks, so that the assertions look at what lies on the disk. Notes go in
 * through a store or `writeNote`, and the tests then ask git, the file system or a second store
 * what became of them. A fresh folder and `forgetAsked` come before each test, since which
 * questions were already put is remembered between calls.
 */
import { execFileSync } from 'node:child_process'
import { existsSync, mkdirSync, readFileSync, symlinkSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { beforeEach, expect, test, vi } from 'vitest'
import { tempFolder } from '../../../test/support/tempFolder.ts'
import { platform } from '../../platform/index.ts'
import { forgetAsked, mayNoteBeUsed, maySkillsBeUsed, trustFolder } from './consent.ts'
import { folderStore, readNote, removeNote, workspaceOf, writeNote } from './folderStore.ts'

let folder: string
beforeEach(() => {
  folder = tempFolder()
  forgetAsked()
})

/**
 * Each call builds a new store for the same path, so a read after a change doesn't lean on the
 * object that made it.
 */
const listOf = (name: string) =>
  folderStore<string[]>(
    folder,
    name,
    (raw) => (Array.isArray(raw) ? raw : null),
    () => [],
  )
const git = (...args: string[]) => execFileSync('git', args, { cwd: folder, encoding: 'utf8' })

// Blank text is trimmed to nothing, and 7 is treated as no text. Two dots are refused even inside
// a name such as `a..b`, two leading slashes before the path is resolved, and a colon unless it
// follows a drive letter.
test.each(['', ' ', '/', '/home/a..b', '//server/share', '/tmp/a:b', 7])('%j keeps no notes', (path) => {
  expect(workspaceOf(path)).toBe('')
})

test('what is learned stays out of the commits, and what people write there does not', () => {
  git('init', '-q')
  listOf('continuity.json').change(() => ['Use pnpm'])
  mkdirSync(join(folder, '.varova/rules'))
  writeFileSync(join(folder, '.varova/rules/a.md'), 'Be kind')

  expect(listOf('continuity.json').read()).toEqual(['Use pnpm'])
  // `-uall` names single files where git would otherwise show just the folder. The list of ignored
  // names covers itself too, so the rule is the one line left.
  expect(git('status', '--porcelain', '-uall')).toBe('?? .varova/rules/a.md\n')
})

test('a line that the user took out of the list stays out', () => {
  writeNote(folder, 'PLAYBOOK.md', 'one')
  const list = join(folder, '.varova/.gitignore')
  writeFileSync(list, readFileSync(list, 'utf8').replace('/PLAYBOOK.md\n', ''))
  // The second write goes through `keepOutOfCommits` again, which must not put the missing line
  // back.
  writeNote(folder, 'PLAYBOOK.md', 'two')
  expect(readFileSync(list, 'utf8')).not.toContain('PLAYBOOK')
})

test('a store that leads out of the folder is not there, and is not written', () => {
  const outside = join(tempFolder(), 'list.json')
  writeFileSync(outside, '["theirs"]')
  mkdirSync(join(folder, '.varova'))
  symlinkSync(outside, join(folder, '.varova/dna.json'))

  expect(listOf('dna.json').read()).toEqual([])
  expect(() => listOf('dna.json').change(() => ['ours'])).toThrow('no file of the workspace')
  expect(readFileSync(outside, 'utf8')).toBe('["theirs"]')
  // Removing takes the link away and leaves its target, which the last line checks.
  removeNote(folder, 'dna.json')
  expect(readNote(folder, 'dna.json')).toBeNull()
  expect(existsSync(outside)).toBe(true)
})

test('skills, notes and marker of a clone count for nothing until the user trusts the folder', async () => {
  git('init', '-q')
  mkdirSync(join(folder, '.varova/skills/a'), { recursive: true })
  for (const name of ['skills/a/SKILL.md', 'skills-trusted', 'playbook.json'])
    writeFileSync(join(folder, '.varova', name), '{}')
  git('add', '-f', '.')
  // Written after the `git add`, so git doesn't track it. It is expected to be usable before any
  // trust is given, unlike the tracked `playbook.json`.
  writeFileSync(join(folder, '.varova/continuity.json'), '{}')

  const send = vi.spyOn(platform(), 'send')
  expect(await maySkillsBeUsed(folder)).toBe(false)
  expect(await mayNoteBeUsed(folder, 'playbook.json')).toBe(false)
  // The question stays open for a page that comes later; only the first one calls the user.
  expect(send.mock.calls.map(([, event]) => event)).toMatchObject([
    { type: 'skills-trust', payload: { isKnown: false } },
    { type: 'skills-trust', payload: { isKnown: true } },
  ])
  expect(await mayNoteBeUsed(folder, 'continuity.json')).toBe(true)
  expect(trustFolder(folder)).toBe(true)
  expect(await maySkillsBeUsed(folder)).toBe(true)
  expect(await mayNoteBeUsed(folder, 'playbook.json')).toBe(true)
})
