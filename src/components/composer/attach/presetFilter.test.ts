/*
 * Checks filterPresets for its order, its search and its limit, and for input that holds no
 * presets or is no list.
 */
import { expect, test } from 'vitest'
import { filterPresets } from './presetFilter.ts'

test('the newest that hold the words come first, and what is no preset is left out', () => {
  const preset = (id: string, text: string, updatedAt?: unknown) => ({
    id,
    name: `Name ${id}`,
    text,
    updatedAt,
  })
  // The first has no updatedAt, which counts as 0 and puts it last; the final two are no presets
  // and must vanish.
  const found = [
    preset('a', 'Review it'),
    preset('b', 'review', 2),
    preset('c', 'Test', 3),
    { id: 'd' },
    null,
  ]
  const ids = (...args: [words: string, limit?: number]) => filterPresets(found, ...args).map(({ id }) => id)
  expect([ids(''), ids(' REVIEW '), ids('name c'), ids('', 1)]).toEqual([
    ['c', 'b', 'a'],
    ['b', 'a'],
    ['c'],
    ['c'],
  ])
  expect(filterPresets('nothing', '')).toEqual([])
})
