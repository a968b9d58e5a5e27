import { existsSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { beforeEach, expect, test, vi } from 'vitest'
import { tempFolder } from '../../../test/support/tempFolder.ts'
import { exportLogForPage, logFromPage, openLogsFolder } from './forPage.ts'
import { clearLog, getLogExport, initLog, logLine, logPath, sessionRedactions, setLogLevel } from './log.ts'
import { redactText } from './redact.ts'

let folder: string
let file: string
let printed: string[]

beforeEach(() => {
  folder = tempFolder()
  file = join(folder, 'logs', 'main.log')
  printed = []
  vi.stubEnv('VAVEDI_TEST_USERDATA', folder)
  vi.spyOn(process.stdout, 'write').mockImplementation((text) => printed.push(String(text)) > 0)
  initLog(folder)
  setLogLevel('info')
})

const log = () => readFileSync(file, 'utf8')
const audit = () => readFileSync(join(folder, 'audit.jsonl'), 'utf8').trim().split('\n')

test('a secret never reaches the log, and the trail counts what was hidden', () => {
  const before = sessionRedactions()
  logLine('info', 'net', 'Authorization: Bearer abcdefgh12345678 for user')
  expect(log()).toMatch(/^\[\d{4}-\d\d-\d\dT[\d:.]+Z\] \[INFO\] \[net\] «redacted» for user\n$/)
  expect(printed).toEqual([log()])
  expect(sessionRedactions()).toBe(before + 2)
  expect(audit().map((line) => JSON.parse(line))).toEqual([
    { ts: expect.any(String), kind: 'secret_redacted', detail: { count: 2, tag: 'net' } },
  ])

  logLine('debug', 'net', 'Authorization: Bearer abcdefgh12345678')
  expect(printed).toHaveLength(1)
  expect(sessionRedactions()).toBe(before + 2)
})

test('an entry is one line of limited length', () => {
  logLine('warn', `a\n${'t'.repeat(100)}`, `one\r\n\ttwo ${'x'.repeat(3000)}`)
  expect(log()).toMatch(/\[WARN\] \[a t{78}\] one two x{1992}\n$/)
})

test('only the name of a level sets the level', () => {
  for (const level of ['warn', 'verbose', 'INFO', null]) setLogLevel(level)
  logLine('info', 'a', 'hidden')
  logLine('warn', 'a', 'seen')
  expect(log()).toMatch(/^.*seen\n$/)
})

test('a full log makes room: three older files stay', () => {
  for (const [name, text] of [
    ['', 'x'.repeat(524_188)],
    ['.1', 'one'],
    ['.2', 'two'],
    ['.3', 'three'],
  ])
    writeFileSync(file + name, text ?? '')
  logLine('info', 'a', 'y'.repeat(400))
  expect(log()).toMatch(/^\[.*y\n$/)
  expect(readFileSync(`${file}.1`, 'utf8')).toHaveLength(524_188)
  expect(readFileSync(`${file}.3`, 'utf8')).toBe('two')

  expect(clearLog()).toEqual({ ok: true, path: file })
  expect(log()).toBe('')
  expect(existsSync(`${file}.1`)).toBe(false)
})

test('an export begins with a whole line and is cleaned once more', () => {
  writeFileSync(file, `${'é'.repeat(600)}\npassword=hunter2 later\n`)
  expect(getLogExport(100).content).toBe('«redacted» later\n')
  expect(getLogExport(5).content).toBe('')
  expect(exportLogForPage(10).content).toBe('«redacted» later\n')
  expect(exportLogForPage('10').content).toMatch(/^é{600}\n/)
})

test('the page writes its crash reports by number, and opens the folder where there is a desktop', async () => {
  logFromPage(3, 'crash')
  logFromPage(1, { toString: null })
  expect(log()).toMatch(/\[ERROR\] \[renderer\] crash\n.*\[INFO\] \[renderer\] \[object Object\]\n$/)
  expect(await openLogsFolder()).toEqual({ ok: false, error: 'No desktop is available.' })
})

test('a closed terminal, which reports its error later, ends nothing', () => {
  for (const stream of [process.stdout, process.stderr])
    expect(() => stream.emit('error', new Error('EPIPE'))).not.toThrow()
})

test('without a folder, lines still reach the terminal', async () => {
  const error = vi.spyOn(process.stderr, 'write').mockReturnValue(true)
  writeFileSync(join(folder, 'file'), '')
  initLog(join(folder, 'file'))
  logLine('info', 'a', 'hello')
  expect(printed).toHaveLength(1)
  expect(error.mock.calls.flat().join()).toMatch(/^\[varova\]\[logService\] init: /)
  expect([logPath(), clearLog(), await openLogsFolder()]).toEqual([
    null,
    { ok: false, error: 'LOG_NOT_INITIALIZED' },
    { ok: false, error: 'LOG_NOT_INITIALIZED' },
  ])
})

test.each([
  ['key sk-ant-abcdefghij and sk-learn-contrib-1', 'key «redacted» and sk-learn-contrib-1', 1],
  ['AKIAABCDEFGHIJKLMNOP ghp_abcdefghij123456 xoxb-123456789-abc', '«redacted» «redacted» «redacted»', 3],
  ['github_pat_abcdefghij1234567890 sk_live_abcdefghij', '«redacted» «redacted»', 2],
  [`AIza${'x'.repeat(35)}-`, '«redacted»', 1],
  ['aws_secret_access_key = "a b" x-api-key: abc', '«redacted» «redacted»', 2],
  ["?api_key=abc&page=2; PASSWORD: 'a b' mypassword=x", '?«redacted»&page=2; «redacted» mypassword=x', 2],
  ['-----BEGIN RSA PRIVATE KEY-----\nabc\n-----END PRIVATE KEY-----.', '«redacted».', 1],
  [null, '', 0],
])('log text %j', (text, clean, hits) => {
  expect(redactText(text)).toEqual({ text: clean, hits })
})
