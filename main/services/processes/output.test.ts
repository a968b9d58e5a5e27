/*
 * Checks how the output of a process is held in memory, searched for local addresses and kept on
 * disk, with sizes chosen to cross the limits.
 */
import { readFileSync, statSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { tempFolder } from '../../../test/support/tempFolder.ts'
import { LogFile } from './logFile.ts'
import { Ring } from './ring.ts'
import { localUrls } from './urls.ts'

test('output is read once, the newest of it where there is too much', () => {
  const ring = new Ring()
  ring.add('one ')
  expect(ring.readNew(10)).toEqual({ text: 'one ', truncated: false })
  ring.add('two')
  expect(ring.readNew(10)).toEqual({ text: 'two', truncated: false })
  expect(ring.readNew(10)).toEqual({ text: '', truncated: false })
  // 700,000 characters, of which the ring keeps the last two pieces. A read that returns three of
  // them still marks the rest as read.
  for (let at = 0; at < 7; at++) ring.add(String(at).repeat(100_000))
  expect(ring.readNew(3)).toEqual({ text: '666', truncated: true })
  expect(ring.tail(1_000_000)).toBe('5'.repeat(100_000) + '6'.repeat(100_000))
  expect(ring.readNew(10).text).toBe('')
})

// Punctuation after an address, colour codes within it, repeats and foreign hosts fall away, and
// nine addresses are cut to six.
test.each([
  [
    'Open http://localhost:3000/app. (or http://127.0.0.1:3000/)',
    ['http://localhost:3000/app', 'http://127.0.0.1:3000/'],
  ],
  ['\u001b[36mhttp://localhost:\u001b[1m5173\u001b[22m/\u001b[39m', ['http://localhost:5173/']],
  ['http://[::1]:80 http://[::1]:80 https://example.com', ['http://[::1]:80']],
  [
    Array.from({ length: 9 }, (_, at) => `http://0.0.0.0:${at}`).join(' '),
    expect.objectContaining({ length: 6 }),
  ],
])('addresses in %j', (text, urls) => {
  expect(localUrls(text)).toEqual(urls)
})

test('a log that grows too large loses its beginning', async () => {
  const path = join(tempFolder(), 'logs', 'a.log')
  const log = new LogFile(path)
  // 50,001 lines of 100 bytes are 5,000,100, just over the limit, so the last 2,500,000 characters
  // stay: 100 + 2,499,900 in the pattern below.
  log.add(`${'a'.repeat(99)}\n`.repeat(50_001))
  await log.end()
  // Without a line break this is held back until `end` writes it.
  log.add('the end')
  await log.end()
  expect(readFileSync(path, 'utf8')).toMatch(/^a{99}\n[\s\S]{2499900}the end$/)
  expect(statSync(path).mode & 0o777).toBe(0o600)
})
