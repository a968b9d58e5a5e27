/*
 * Checks how a file tree becomes the rows behind "@", how the token is found in a text and how a
 * chosen path is written. Small builders make the trees.
 */
import { expect, test } from 'vitest'
import type { TreeEntry } from '../../../../shared/workspace/files.ts'
import { matchingMentions, mentionable, mentionToken, withMention } from './mentions.ts'

const file = (path: string): TreeEntry => ({ name: path, path, type: 'file' })
const folder = (path: string, children: TreeEntry[]): TreeEntry => ({
  name: path,
  path,
  type: 'dir',
  children,
})
const paths = (tree: TreeEntry, typed = '') =>
  matchingMentions(mentionable(tree), typed).map(({ path }) => path)

const TREE = folder('/w', [folder('/w/src', [file('/w/src/App.ts')]), file('/w/my notes.txt')])

test('the folder is offered in the order of its tree, and letters narrow it', () => {
  // The open folder keeps its whole path; the others lose "/w/".
  expect(paths(TREE)).toEqual(['/w', 'src', 'src/App.ts', 'my notes.txt'])
  expect(paths(TREE, 'app')).toEqual(['src/App.ts'])
})

test('a large folder does not hide the files beside it', () => {
  const many = Array.from({ length: 6000 }, (_, at) => file(`/w/src/${at}.ts`))
  const tree = folder('/w', [folder('/w/src', many), file('/w/README.md')])
  expect(paths(tree, 'read')).toEqual(['README.md'])
  // Taken level by level: the root, its two entries, then 197 of the 6000 files. Going depth
  // first, the limit would be used up before README.md.
  expect(mentionable(tree)).toHaveLength(200)
})

// The "@" must follow a blank or begin the text, and a blank behind it ends the token.
test.each([
  ['look at @', ''],
  ['@src/a', 'src/a'],
  ['me@example.com', undefined],
  ['@a and more', undefined],
])('in "%s" the letters behind "@" are %s', (text, typed) => {
  expect(mentionToken(text)).toBe(typed)
})

test('a path with a blank stands in quotes', () => {
  const [, , , notes] = mentionable(TREE)
  expect(notes && withMention('see @no', notes)).toBe('see @"my notes.txt" ')
})
