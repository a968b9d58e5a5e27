/*
 * Runs real git in temporary folders and follows notes from no repository, through an empty one
 * and a commit, to a second worktree. The same path is asked about repeatedly, so an answer kept
 * too long would show.
 */
import { execFileSync } from 'node:child_process'
import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { tempFolder } from '../../../test/support/tempFolder.ts'
import { isTrackedNote } from './trackedNote.ts'

test('git tells whose a note is, also in a worktree and after a commit', async () => {
  const root = tempFolder()
  const project = join(root, 'project')
  const note = (folder: string, name: string) => join(folder, '.varova', name)
  mkdirSync(join(project, '.varova'), { recursive: true })
  writeFileSync(note(project, 'dna.json'), '{}')
  expect(await isTrackedNote(note(project, 'dna.json'))).toBe(false)

  // Name and address are given here, so that a commit needs no git settings on the machine.
  const git = (...args: string[]) =>
    execFileSync('git', ['-c', 'user.name=a', '-c', 'user.email=a@b', ...args], { cwd: project })
  git('init', '-q')
  expect(await isTrackedNote(note(project, 'dna.json'))).toBe(false)
  git('add', '-f', '.')
  git('commit', '-qm', 'a')
  // Adding the note wrote the index, which outdates the "no" remembered just before.
  expect(await isTrackedNote(note(project, 'dna.json'))).toBe(true)

  const tree = join(root, 'tree')
  git('worktree', 'add', '-q', tree)
  writeFileSync(note(tree, 'playbook.json'), '{}')
  expect(await isTrackedNote(note(tree, 'dna.json'))).toBe(true)
  expect(await isTrackedNote(note(tree, 'playbook.json'))).toBe(false)
})
