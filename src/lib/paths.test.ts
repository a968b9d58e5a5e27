/*
 * Checks that "~" means the home folder only as a whole first segment, and that parent folders
 * come nearest first, none for a relative path.
 */
import { expect, test } from 'vitest'
import { foldersAbove, fromHome } from './paths.ts'

test.each([
  ['~/projects', '/home/me/projects'],
  [' ~ ', '/home/me'],
  ['~other/x', '~other/x'],
  ['/srv/~', '/srv/~'],
])('typed "%s" means %s', (typed, path) => {
  expect(fromHome(typed, '/home/me')).toBe(path)
})

test.each([
  ['/home/me/new', ['/home/me', '/home', '/']],
  ['C:\\work\\new', ['C:\\work', 'C:\\']],
  ['work/new', []],
])('%s lies in %j', (path, folders) => {
  expect(foldersAbove(path)).toEqual(folders)
})
