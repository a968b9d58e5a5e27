import { expect, test } from 'vitest'
import { counted } from './counted.ts'

test.each([
  [0, '0 files', '0 ملف'],
  [1, '1 file', 'ملف واحد'],
  [2, '2 files', 'ملفان'],
  [3, '3 files', '3 ملفات'],
  [11, '11 files', '11 ملفاً'],
  [100, '100 files', '100 ملف'],
])('%d: %s, %s', (count, en, ar) => {
  expect(counted('# file|# files', count)).toBe(en)
  expect(counted('ملف واحد|ملفان|# ملفات|# ملفاً|# ملف', count)).toBe(ar)
})
