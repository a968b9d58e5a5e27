/*
 * Checks what is left of a typed text once its secrets are out: a command gets a label in place of
 * the value, and a credential told in plain words rejects the text or ends the heading. Unchanged
 * rows guard ordinary words and options.
 */
import { expect, test } from 'vitest'
import { headingWithoutSecrets, withoutSecrets } from './credentials.ts'

test.each([
  ['DB_PASSWORD=hunter2 npm start', 'DB_PASSWORD=[REDACTED] npm start'],
  ['mysql -u root -phunter2 shop', 'mysql -u root -p[REDACTED] shop'],
  ['deploy --password hunter2 --force', 'deploy --password [REDACTED] --force'],
  ['curl -u me:hunter2 https://x.org', 'curl -u me:[REDACTED] https://x.org'],
  ['git push --force\n  origin main', 'git push --force\n  origin main'],
  ['mkdir -p src/a', 'mkdir -p src/a'],
  ['my password is Sommer2026!', null],
])('kept of %j as it was typed: %j', (typed, kept) => {
  expect(withoutSecrets(typed)).toBe(kept)
})

test.each([
  ['Remember, my password is Sommer2026!', 'Remember, my password is …'],
  ['Remember my password hunter2', 'Remember my password …'],
  ['تذكر كلمة السر زهرة12', 'تذكر كلمة السر …'],
  ['My password needs 12 characters', 'My password needs 12 characters'],
  ['Use sk-abcdefghijklmnop1234 for the tests', 'Use [REDACTED_API_KEY] for the tests'],
  ['Why is the password stored in clear?', 'Why is the password stored in clear?'],
])('a conversation that begins with %j is called %j', (typed, title) => {
  expect(headingWithoutSecrets(typed)).toBe(title)
  // A finished title must pass unchanged, so that a second run adds no further `…`.
  expect(headingWithoutSecrets(title)).toBe(title)
})
