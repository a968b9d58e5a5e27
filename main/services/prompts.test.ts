/*
 * Checks the prompt library through its file and its exported functions: saving, limits, deletion,
 * damaged or unwritable storage, and which messages name a prompt. Each test gets its own user
 * data folder, and times are passed in where the order counts.
 */
import { readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { beforeEach, expect, test, vi } from 'vitest'
import { tempFolder } from '../../test/support/tempFolder.ts'
import { deletePrompt, listPrompts, promptsForModel, savePrompt } from './prompts.ts'

let file = ''

beforeEach(() => {
  const home = tempFolder()
  vi.stubEnv('VAVEDI_TEST_USERDATA', home)
  file = join(home, 'prompts.json')
})

test('a prompt saved under the same name stays the same one, with the new text', () => {
  const first = savePrompt(' Weekly report ', 'Old', 1).item
  savePrompt('Other', 'Text', 2)
  // Only the text and `updatedAt` may change: id, creation time and the first spelling of the name
  // stay.
  expect(savePrompt('weekly REPORT', ' New ', 3)).toEqual({
    ok: true,
    item: { ...first, name: 'Weekly report', text: ' New ', updatedAt: 3 },
  })
  expect(listPrompts().map(({ name }) => name)).toEqual(['Weekly report', 'Other'])
  expect(deletePrompt(first?.id)).toEqual({ ok: true })
  expect(deletePrompt(first?.id)).toEqual({ ok: false, error: 'No prompt matched that id.' })
  expect(JSON.parse(readFileSync(file, 'utf8')).prompts).toHaveLength(1)
})

test('long names and texts are cut with a word, and the 201st prompt takes the place of the oldest', () => {
  // Time 0 makes this the oldest prompt; the loop adds 199 more, so the next one pushes it out and
  // `p1` becomes the last.
  expect(savePrompt('n'.repeat(81), 't'.repeat(20_001), 0).warnings).toEqual([
    'Name shortened to 80 characters.',
    'Prompt shortened to 20000 characters.',
  ])
  for (let n = 1; n < 200; n++) savePrompt(`p${n}`, 'text', n)
  expect(savePrompt('new', 'text', 200)).toMatchObject({ ok: true, dropped: 1 })
  expect(listPrompts()).toHaveLength(200)
  expect(listPrompts().at(-1)?.name).toBe('p1')
})

test('a damaged file is kept when the next prompt is saved', () => {
  // Cut off in the middle, so it can't be parsed; saving must set it aside as `.bad` and not
  // overwrite it.
  writeFileSync(file, '{"prompts": [{"id": "a", "na')
  savePrompt('New', 'text')
  expect(readFileSync(`${file}.bad`, 'utf8')).toContain('"na')
  expect(listPrompts()).toHaveLength(1)
})

test('what the disk refuses holds until it can be written', () => {
  savePrompt('One', 'text')
  const home = join(file, '..')
  // This path leads through `prompts.json`, which is a file, so no folder can be made there and
  // the write fails.
  vi.stubEnv('VAVEDI_TEST_USERDATA', join(file, 'no-folder'))
  expect(savePrompt('Two', 'text')).toMatchObject({ ok: false, error: 'storage_failed', persisted: false })
  vi.stubEnv('VAVEDI_TEST_USERDATA', home)
  expect(listPrompts()).toHaveLength(2)
  expect(savePrompt('Three', 'text').ok).toBe(true)
  // The third save also writes the second prompt, which had been held in memory only.
  expect(JSON.parse(readFileSync(file, 'utf8')).prompts).toHaveLength(3)
})

// The name alone isn't enough: it needs quotes or the word for a prompt beside it, and must not
// run on, as in `reports`.
test.each([
  ['use the prompt Weekly report', true],
  ['Run my "weekly  report" please', true],
  ['the Weekly report prompt, now', true],
  ['شغّل «Weekly report»', true],
  ['نفّذ البرومبت Weekly report', true],
  ['الموجّه Weekly report', true],
  ['hello', false],
  ['write the weekly report', false],
  ['use the prompt Weekly reports', false],
])('"%s" names the saved prompt: %s', (message, isNamed) => {
  savePrompt('Weekly report', 'text')
  expect(promptsForModel(message)).toHaveLength(isNamed ? 1 : 0)
})
