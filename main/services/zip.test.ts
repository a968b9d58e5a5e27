/*
 * Checks `makeZip` against a reader that shares no code with it: Python's `zipfile` opens the
 * archive from disk and prints what it finds as JSON. Archives without entries are compared byte
 * for byte.
 */
import { execFileSync } from 'node:child_process'
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { tempFolder } from '../../test/support/tempFolder.ts'
import { makeZip } from './zip.ts'

const READ = `
import json, sys, zipfile
archive = zipfile.ZipFile(sys.argv[1])
assert archive.testzip() is None
print(json.dumps([[i.filename, archive.read(i).decode(), list(i.date_time)] for i in archive.infolist()]))`

test.each([false, true])(
  'an archive opens elsewhere, with its names, bytes and time (deflated: %s)',
  (deflate) => {
    const file = join(tempFolder(), 'a.zip')
    // The repeated text shrinks when deflated; the empty entry cannot become smaller, so it is
    // stored as it is in both runs.
    const entries = [
      { name: 'ملف.txt', data: 'مرحبا '.repeat(20) },
      { name: 'b/empty', data: new Uint8Array() },
    ]
    // The seconds are even because ZIP counts them in twos: 58 is kept as 29, and 59 would come
    // back as 58.
    writeFileSync(file, makeZip(entries, { deflate, now: new Date(2031, 11, 31, 23, 59, 58) }))
    const time = [2031, 12, 31, 23, 59, 58]
    expect(JSON.parse(execFileSync('python3', ['-c', READ, file], { encoding: 'utf8' }))).toEqual([
      ['ملف.txt', 'مرحبا '.repeat(20), time],
      ['b/empty', '', time],
    ])
  },
)

test('without entries it is the end record alone', () => {
  expect(makeZip([]).toString('hex')).toBe(`504b0506${'00'.repeat(18)}`)
})
