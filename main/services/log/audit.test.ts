import { existsSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { tempFolder } from '../../../test/support/tempFolder.ts'
import { createHeadlessPlatform } from '../../platform/headless.ts'
import { setPlatform } from '../../platform/index.ts'
import { auditAppend, auditClear, auditRecent, readAuditFile } from './audit.ts'

let folder: string
let file: string
const send = vi.fn()

beforeEach(() => {
  folder = tempFolder()
  file = join(folder, 'audit.jsonl')
  vi.stubEnv('VAVEDI_TEST_USERDATA', folder)
  send.mockClear()
  setPlatform({ ...createHeadlessPlatform(), send })
})
afterEach(() => setPlatform(createHeadlessPlatform()))

const long = (length: number) => ({ a: 'x'.repeat(length - '{"a":""}'.length) })

test.each([
  ['a long text', 'x'.repeat(500), 'x'.repeat(300)],
  [
    'a secret behind an escaped quote',
    { cmd: 'export password="hunter2" && ls' },
    { cmd: 'export «redacted» && ls' },
  ],
  ['600 characters', long(600), long(600)],
  ['601 characters', long(601), `{"a":"${'x'.repeat(114)}… (601B)`],
  ['a value without JSON', 5n, undefined],
])('detail of an entry: %s', (_, detail, stored) => {
  const entry = auditAppend('term_blocked', detail)
  expect(entry?.detail).toEqual(stored)
  expect(auditRecent()).toEqual([entry])
  expect(send).toHaveBeenCalledWith('plm:sec:event', entry)
})

test('the trail is read from its end; a torn line counts, but is no entry and swallows none', () => {
  auditAppend('fs_block', 'first')
  auditAppend('term_blocked', 'second')
  writeFileSync(file, '{"ts":"2026', { flag: 'a' })
  expect(readAuditFile(1)).toMatchObject({ entries: [{ detail: 'second' }], total: 3, blocked: 1 })
  expect(auditRecent(0).map((entry) => entry.detail)).toEqual(['second', 'first'])
  expect(auditRecent(-3)).toHaveLength(1)
  auditAppend('fs_block', 'third')
  expect(readAuditFile(1)).toMatchObject({ entries: [{ detail: 'third' }], total: 4 })
})

test('a full trail starts anew and keeps the one before; clearing removes both', () => {
  writeFileSync(file, 'x'.repeat(2 * 1024 * 1024 + 1))
  auditAppend('permission')
  expect(readAuditFile(10).total).toBe(1)
  expect(existsSync(`${file}.1`)).toBe(true)
  expect(auditClear()).toEqual({ cleared: 1 })
  expect([existsSync(file), existsSync(`${file}.1`)]).toEqual([false, false])
})

test('a trail that cannot be written stops nobody, and says so once', () => {
  const error = vi.spyOn(process.stderr, 'write').mockReturnValue(true)
  rmSync(folder, { recursive: true })
  writeFileSync(folder, '')
  for (const detail of ['x', 'y']) expect(auditAppend('permission', detail)).toBeNull()
  expect(error.mock.calls).toEqual([[expect.stringMatching(/^\[varova\] audit: EEXIST/)]])
  expect(send).not.toHaveBeenCalled()
  expect(auditRecent()).toEqual([])
})
