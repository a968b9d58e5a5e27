/*
 * Runs the store on real files in a fresh temp folder for each test. `names()` builds a new store
 * at every call, so only the file links one call to the next; the last test holds on to a single
 * store, because a failed read is remembered inside it.
 */
import { mkdirSync, readdirSync, readFileSync, rmdirSync, statSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { beforeEach, expect, test, vi } from 'vitest'
import { tempFolder } from '../../../test/support/tempFolder.ts'
import { jsonStore } from './jsonStore.ts'

let folder: string
let file: string

beforeEach(() => {
  folder = tempFolder()
  // The folder `made` is not there yet, so the first write has to create it.
  file = join(folder, 'made', 'names.json')
  vi.spyOn(process.stdout, 'write').mockReturnValue(true)
})

const names = () =>
  jsonStore<string[]>(
    () => file,
    (raw) => (Array.isArray(raw) ? raw : null),
    () => [],
  )

test('a store keeps every change, whole and for its owner alone', () => {
  expect(names().read()).toEqual([])
  names().change((list) => [...list, 'a'])
  names().change((list) => [...list, 'b'])
  expect(names().read()).toEqual(['a', 'b'])
  expect(statSync(file).mode & 0o777).toBe(0o600)
  expect(readdirSync(join(folder, 'made'))).toEqual(['names.json'])
})

test('damaged files are set aside, each by itself, and not overwritten', () => {
  names().change(() => [])
  // The first is no JSON, the second is JSON but no array, so `parse` gives null; both end in
  // `setAside`.
  const damaged = ['["a",', '{"a": 1}']
  for (const text of damaged) {
    writeFileSync(file, text)
    names().change((list) => [...list, 'b'])
    expect(names().read()).toEqual(['b'])
  }
  expect([`${file}.bad`, `${file}.2.bad`].map((kept) => readFileSync(kept, 'utf8'))).toEqual(damaged)
})

test('a byte-order mark is no damage', () => {
  names().change(() => [])
  writeFileSync(file, '\uFEFF["a"]')
  expect(names().change((list) => [...list, 'b'])).toEqual(['a', 'b'])
})

test('a file that cannot be read is neither emptied nor replaced', () => {
  file = folder
  expect(names().read()).toEqual([])
  expect(() => names().change((list) => list)).toThrow('EISDIR')
})

test('an empty record that stood for an unreadable file does not replace it', () => {
  const store = names()
  mkdirSync(file, { recursive: true })
  const known = store.read()
  rmdirSync(file)
  writeFileSync(file, '["a"]')
  // The file is readable again, but `unread` still names it, so this throws before the step runs;
  // the next read clears it.
  expect(() => store.change(() => [...known, 'b'])).toThrow('could not be read before')
  expect(store.read()).toEqual(['a'])
  expect(store.change((list) => [...list, 'b'])).toEqual(['a', 'b'])
})
