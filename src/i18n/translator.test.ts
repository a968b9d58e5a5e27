/*
 * Pins down how a text is chosen and then filled: dictionary against fallback, language,
 * parameters, and the digits of numbers. The tables hold finished results, so the translator
 * already runs while the cases are being listed, and each test only compares two strings.
 */
import { expect, test } from 'vitest'
import { makeTranslator, pickLang, toArabicIndicDigits, translatorFor } from './translator.ts'

const en = makeTranslator('en')
const ar = makeTranslator('ar')

test.each([
  ['the dictionary beats the fallback', en('misc.save', 'x'), 'Save'],
  ['in Arabic too', ar('misc.save', 'x'), 'حفظ'],
  ['any other language reads English', makeTranslator('fr')('misc.save'), 'Save'],
  ['a text composed by the caller beats the dictionary', en('mv.unit.lines', 'ln'), 'ln'],
  ['without one the dictionary answers', ar('mv.unit.lines'), 'أسطر'],
  ['an unknown key shows the fallback', en('no.such.key', 'Own text'), 'Own text'],
  ['an empty fallback is one', en('no.such.key', ''), ''],
  ['null is none', en('no.such.key', null), 'no.such.key'],
  ['a name of every object is no key', en('constructor'), 'constructor'],
])('%s', (_fact, text, expected) => {
  expect(text).toBe(expected)
})

// Parameters are filled in the order given: with a = "{b}" and b = 1, "{a}" becomes "{b}" and then
// "1". A number in Arabic-Indic digits is read as 12 to choose the noun, but shown as it was
// passed.
test.each([
  ['in the order of each language', ar('search.results', null, { n: 12, f: 3 }), '12 نتيجة في 3 ملفات'],
  ['what is not given stays', en('no.key', '{a} of {b}', { a: 1 }), '1 of {b}'],
  ['every place of a name', en('no.key', '{a} and {a}', { a: 1 }), '1 and 1'],
  ['one after another', en('no.key', '{a}', { a: '{b}', b: 1 }), '1'],
  ['signs of a replacement text arrive as they are', en('no.key', '{a}', { a: "$& $$ $'" }), "$& $$ $'"],
  ['a noun fits its number', en('sb.changedShort', null, { n: 1 }), '1 change'],
  ['in whatever digits', ar('sb.changedShort', null, { n: '١٢' }), '١٢ تغييراً'],
  ['a number keeps its digits', ar('chat.thinking.thoughtFor', null, { s: 12 }), 'فكّر لمدة 12 ث'],
])('parameters: %s', (_fact, text, expected) => {
  expect(text).toBe(expected)
})

test('Arabic-Indic digits take the place of digits alone', () => {
  expect(toArabicIndicDigits(12.5)).toBe('١٢.٥')
  // Sign, percent and letters stay; only 7 and 1 are exchanged.
  expect(toArabicIndicDigits('-7% of 1k')).toBe('-٧% of ١k')
})

test('texts beside the code follow the same rule', () => {
  const texts = { en: 'Yes', ar: 'نعم' }
  // An empty language reads English, like every one except "ar".
  expect([pickLang('ar', texts), pickLang('en', texts), pickLang('', texts)]).toEqual(['نعم', 'Yes', 'Yes'])
  expect(translatorFor(true)('misc.save')).toBe('حفظ')
})
