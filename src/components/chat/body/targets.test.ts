/*
 * Checks that line numbers, queries and anchors are dropped, and that a malformed escape such as
 * "100%.md" is kept undecoded.
 */
import { expect, test } from 'vitest'
import { linkedPath } from './targets.ts'

test.each([
  ['src/a.ts', '/w/src/a.ts'],
  ['./src/a.ts:12:3', '/w/src/a.ts'],
  ['/docs/my%20a.md?plain=1#top', '/w/docs/my a.md'],
  ['/w/src/a.ts', '/w/src/a.ts'],
  ['100%.md', '/w/100%.md'],
  ['//example.org/a', null],
  ['', null],
])('the link "%s" means %s', (href, path) => {
  expect(linkedPath('/w', href)).toBe(path)
})
