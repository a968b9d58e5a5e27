import { readdirSync, readFileSync, statSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { beforeEach, expect, test, vi } from 'vitest'
import { tempFolder } from '../../../test/support/tempFolder.ts'
import { jsonStore } from './jsonStore.ts'

let folder: string
let file: string

beforeEach(() => {
  folder = tempFolder()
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

test.each(['["a",', '{"a": 1}'])('the damaged file %s is set aside, not overwritten', (text) => {
  names().change(() => [])
  writeFileSync(file, text)
  names().change((list) => [...list, 'b'])
  expect(names().read()).toEqual(['b'])
  expect(readFileSync(`${file}.bad`, 'utf8')).toBe(text)
})

test('a file that cannot be read is neither emptied nor replaced', () => {
  file = folder
  expect(names().read()).toEqual([])
  expect(() => names().change((list) => list)).toThrow('EISDIR')
})
