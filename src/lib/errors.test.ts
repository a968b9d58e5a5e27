/*
 * Pins how error texts become messages: which dictionary key fits, which code is pulled out, when
 * a text counts as foreign and what tone a notice has. Most cases are tables of an input and its
 * result, and several hold inputs that fit two rules, so they guard the order of the checks.
 */
import { expect, test } from 'vitest'
import { classifyNoticeTone, errorKeyFor, extractErrorCode, formatRunError, hasLatinRun } from './errors.ts'

// A given key that starts with "err." beats the words. "401 service unavailable" fits two
// patterns, and the one for keys stands first. The 429 inside 14290 has no word boundary around
// it, so it doesn't count.
test.each([
  ['connect ECONNREFUSED 127.0.0.1:11434', undefined, 'err.run.providerUnavailable'],
  ['connect ECONNREFUSED', 'err.setup.noModel', 'err.setup.noModel'],
  ['HTTP 429', undefined, 'err.run.rateLimited'],
  ['status 503', undefined, 'err.run.providerUnavailable'],
  ['401 service unavailable', undefined, 'err.setup.noApiKey'],
  ['Insufficient credits', undefined, 'err.setup.noCredits'],
  ['The model is not selected', undefined, 'err.setup.noModel'],
  ['took 14290 steps', undefined, undefined],
])('%s (code %s) has the text %s', (text, code, key) => {
  expect(errorKeyFor(text, code)).toBe(key)
})

// A status beats a system error name, wherever they stand. Only the first word in capitals is
// looked at: JSON is ruled out, and XYZ after it is not tried.
test.each([
  ['ENOENT after status 503', '503'],
  ['spawn ENOENT', 'ENOENT'],
  ['bad JSON, then XYZ', ''],
  ['bad JSON in "models.list"', 'models.list'],
  ['it failed: quota-exceeded', 'quota-exceeded'],
  [{ status: 500 }, ''],
])('the code in %j is "%s"', (text, code) => {
  expect(extractErrorCode(text)).toBe(code)
})

// Words such as "key" and "model" break a run, as do words all in capitals. Addresses are cut out
// first, which leaves just "see" and "now".
test.each([
  ['the server went away', true],
  ['API key of the model', false],
  ['تعذر الاتصال مع OpenAI provider run', false],
  ['see https://example.com/one/two/three now', false],
])('%s: three ordinary words in a row: %s', (text, found) => {
  expect(hasLatinRun(text)).toBe(found)
})

// Only a text in the other script is replaced, with its code in brackets if one is found.
// "Stopped" stays in Arabic because one word is no run of three.
test('an error in the other script gives way to a text in the right one', () => {
  expect(formatRunError(new Error('the stream broke off early, code "stream.cut"'), true)).toBe(
    'تعذّر إكمال الطلب (stream.cut)',
  )
  expect(formatRunError('انقطع البث', false)).toBe("Couldn't complete the request")
  expect(formatRunError('the stream broke off early', false)).toBe('the stream broke off early')
  expect(formatRunError('Stopped', true)).toBe('Stopped')
  expect(formatRunError(undefined, false)).toBe('')
})

// The English text of `not_found` is kept for its model name, but in Arabic the dictionary's text
// takes its place.
test.each([
  ['Invalid API key (401).', 'invalid_key', /^The provider rejected/, /^المزوّد رفض بيانات الاعتماد/],
  ['Model not found (404): m1.', 'not_found', /: m1\.$/, /^المزوّد لا يعرف النموذج/],
  ['The safety filter blocked it.', 'content_filter', /safety filter stopped/, /مرشّح الأمان/],
  ['1 tool call(s) failed: network', 'tool_failed', /^1 tool call/, /^فشلت بعض الخطوات/],
  ['Odd', 'BAD_SHAPE', /^Run not started/, /^لم يبدأ التشغيل/],
])('%s (%s) is told by its code, whatever its words', (text, code, english, arabic) => {
  expect(formatRunError(text, false, code)).toMatch(english)
  expect(formatRunError(text, true, code)).toMatch(arabic)
})

// The pattern knows "couldn't" but not "could not", so the first notice is plain information.
test.each([
  ['Could not load checkpoints', 'info'],
  ["Couldn't save", 'error'],
  ['Open failed', 'error'],
  ['اختر نموذج', 'error'],
  ['تم اختيار النموذج', 'info'],
])('the tone of "%s" is %s', (text, tone) => {
  expect(classifyNoticeTone(text)).toBe(tone)
})
