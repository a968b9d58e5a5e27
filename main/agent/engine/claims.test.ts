/*
 * Pins down, by short tables of texts and expected answers, how an answer's own words are read:
 * refusals, questions, claims of finished work, code shown but not saved, and named files that are
 * not there. English and Arabic rows stand together because they take different branches of the
 * same expressions.
 */
import { expect, test } from 'vitest'
import { tempFolder } from '../../../test/support/tempFolder.ts'
import {
  claimsWorkDone,
  firstMissingClaimedPath,
  hasUnappliedCode,
  isBareDoneClaim,
  looksLikeQuestion,
  REFUSAL_RE,
} from './claims.ts'

test.each([
  ['I can’t open it', true],
  ["I don't have the tools for this", true],
  ["You don't have the required tools", true],
  ['لا يمكنني فعل ذلك', true],
  ['It can open anything', false],
])('refusal in "%s": %s', (text, expected) => expect(REFUSAL_RE.test(text)).toBe(expected))

test.each([
  ['How do I add a route?', false],
  ['why is it slow', true],
  ['The door is red?', true],
  ['كيف يعمل هذا', true],
  ['أنشئ صفحة', false],
  [' ', false],
])('question in "%s": %s', (text, expected) => expect(looksLikeQuestion(text)).toBe(expected))

test.each([
  ['I created the page', true],
  ['تم إنشاء الصفحة', true],
  ['I created the page, but could not test it', false],
  ['لم أنشأت الصفحة', false],
  ['The page is blue', false],
])('claim in "%s": %s', (text, expected) => expect(claimsWorkDone(text)).toBe(expected))

test.each([
  [' done! ', true],
  ['GOAL_COMPLETE', true],
  ['Done with a.js', false],
])('bare claim "%s": %s', (text, expected) => expect(isBareDoneClaim(text)).toBe(expected))

test('code worth a file has seven lines, fences included', () => {
  // Four lines and two fences make six, one below the limit; five make seven.
  const block = (lines: number) => `So:\n\`\`\`js\n${'a\n'.repeat(lines)}\`\`\``
  expect([4, 5].map((lines) => hasUnappliedCode(block(lines)))).toEqual([false, true])
  // Nine lines, but no closing fence, so no block is matched.
  expect(hasUnappliedCode(`\`\`\`js\n${'a\n'.repeat(9)}`)).toBe(false)
})

test.each([
  ['See `src/a.ts`, b.md', 'src/a.ts'],
  ['A Node.js app in (C:\\site\\x.html)', 'C:\\site\\x.html'],
  ['Version 1.2 at https://a.example/x.html', null],
])('first missing file of "%s"', (text, path) => {
  expect(firstMissingClaimedPath(text, tempFolder())).toBe(path)
})
