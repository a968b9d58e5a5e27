/*
 * Runs the functions that read meaning out of plain text: gate lines, the engine's JSON, error
 * messages and notices. They take strings and touch no page, so each table pairs an input with
 * what is expected of it. Many rows sit at a border between two rules, and a changed pattern or
 * order is likely to show here first.
 */
import { expect, test } from 'vitest'
import { errorCodeChip } from '../../../lib/errors.ts'
import { parseGateLine } from '../cards/gateLines.ts'
import { parseEngineJson } from '../tool/engineJson.ts'
import { classifyErrorText, errorDetailText, isBenignText } from './errorDisplay.ts'
import { noticeView } from './notices.ts'

test.each([
  ['[mutation gate] KILLED 7/9 — 2 survivors', 'ok', 'KILLED 7/9'],
  ['[red→green ENFORCED] the test FAILED first', 'warn', 'ENFORCED'],
  ['[critic] 0 critical, 2 major — PASSED', 'neutral', undefined],
  ['[critic] 3 critical', 'warn', '3 CRIT'],
  ['[proof] UNPROVEN\nmore', 'warn', 'UNPROVEN'],
  ['[claim audit] failed -- PASSED before', 'bad', 'FAILED'],
])('gate line %j', (text, tone, verdict) => {
  // The verdict joins the match only where one is expected; the next check also proves that it is
  // absent otherwise.
  expect(parseGateLine(text)).toMatchObject({ tone, ...(verdict && { verdict }) })
  expect(parseGateLine(text)?.verdict).toBe(verdict)
})

test('a gate line keeps its first line, and other texts are none', () => {
  expect(parseGateLine('[proof] PROVEN — all 3 checks\n{}')?.brief).toBe('PROVEN — all 3 checks')
  expect(parseGateLine('[proof]')).toEqual({ tag: 'proof', tone: 'neutral', brief: '' })
  expect(parseGateLine('[note] PASSED')).toBeUndefined()
})

// Being valid JSON is not enough: a summary beside an unrelated field is refused, and so is an
// empty object.
test.each([
  ['{"summary":"ok","critical":0}', true],
  ['{"summary":"ok","name":"x"}', false],
  ['{}', false],
  ['[]', false],
  ['{"summary"', false],
])('%j is of the engine: %s', (text, isMeta) => {
  expect(parseEngineJson(text) !== null).toBe(isMeta)
})

// 'Task is done' is generic because it reads like good news, which is asked before the categories.
test.each([
  ['Request failed: 429 Too Many Requests', 'rateLimit'],
  ['ECONNRESET while reading', 'network'],
  ['PROVIDER_DOWN: the model is unavailable', 'provider'],
  ['HTTP 401', 'auth'],
  ['لا يوجد رصيد كافٍ', 'quota'],
  ['Something odd', 'generic'],
  ['Task is done', 'generic'],
])('%j is an error of kind %s', (text, kind) => {
  expect(classifyErrorText(text)).toBe(kind)
})

test.each([
  ['Request failed with 429', '429'],
  ['ECONNRESET while reading', 'ECONNRESET'],
  ['PROVIDER_DOWN: unavailable', 'PROVIDER_DOWN'],
  ['The API said BAD_TOKEN', ''],
  ['reason: "quota"', ''],
])('the code of %j is %j', (text, code) => {
  expect(errorCodeChip(text)).toBe(code)
})

test.each([
  ['I fixed it', true],
  ['Idle time-out', false],
  ['The build succeeded', true],
  ['It worked until ETIMEDOUT', false],
  ['{"message":"ok"}', false],
  ['', false],
])('%j reads like an answer: %s', (text, benign) => {
  expect(isBenignText(text)).toBe(benign)
})

// Each row gives the text, then the detail for an English and for an Arabic reader. English is
// dropped for the Arabic reader only if it holds one of the listed common words; 'Quota exceeded'
// has none and stays. Of a dropped text its web addresses remain.
test.each([
  ['{"message":" Please check\\nthe key "}', 'Please check the key', ''],
  ['{"message":"Quota exceeded"}', 'Quota exceeded', 'Quota exceeded'],
  ['{"error":{"code":1},"reason":"no"}', '', ''],
  ['{"message":"{}"}', '', ''],
  ['{"broken', '', ''],
  ['Go to http://a.test/b, please', 'Go to http://a.test/b, please', 'http://a.test/b'],
  ['انقطع الاتصال', '', 'انقطع الاتصال'],
])('what %j says in English and in Arabic', (text, english, arabic) => {
  expect([errorDetailText(text, false), errorDetailText(text, true)]).toEqual([english, arabic])
})

// The words before the dash decide the mode, so the first row is 'plan' despite its "build".
// Without a dash the order of MODES decides, and 'build' comes first. '[budget]' keeps its
// brackets, since removing the tag would leave nothing.
test.each([
  ['mode', 'Plan mode — read only, then build', { stamp: 'plan', label: 'MODE' }],
  ['mode', 'وضع الخطة — قبل البناء', { stamp: 'plan' }],
  ['mode', 'Now: plan or build', { stamp: 'build' }],
  ['gate', '[gate] checkpoint saved', { stamp: 'checkpoint', body: 'checkpoint saved', continues: true }],
  ['thinking', '[weighing\noptions]', { label: 'THINK', body: 'weighing options' }],
  ['thinking', '', { body: 'THINK' }],
  ['progress', '\n⎿ [explorer 1/48] done\n', { label: 'AGENT', body: '[explorer 1/48] done' }],
  ['run_and_show', '\nRUN & SHOW\n$ npm test\n  # pass 4\n', { body: 'RUN & SHOW\n$ npm test\n# pass 4' }],
  ['budget', '[budget]', { label: 'SYSTEM', body: '[budget]', continues: false }],
])('notice of kind %s: %j', (kind, content, view) => {
  expect(noticeView(kind, content)).toMatchObject(view)
})

// The kind 'mode' alone earns no stamp; the row then shows the plain label.
test('a mode that nobody knows has no stamp', () => {
  expect(noticeView('mode', 'Ready').stamp).toBeUndefined()
})
