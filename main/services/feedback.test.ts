/*
 * Runs the feedback functions against real files in a temporary folder. Entries go in through
 * saveFeedback and are checked both on disk and through listFeedback, so the two views have to
 * agree. The Markdown form is tested on plain objects, without any file.
 */
import { mkdirSync, readdirSync, readFileSync, statSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { beforeEach, expect, test, vi } from 'vitest'
import { tempFolder } from '../../test/support/tempFolder.ts'
import { feedbackPath, feedbackToMarkdown, listFeedback, saveFeedback } from './feedback.ts'

// A new folder for each test keeps entries of one test out of the counts of another.
beforeEach(() => {
  vi.stubEnv('VAVEDI_TEST_USERDATA', tempFolder())
})

test('an entry is kept without its secrets, and with five facts about the program at most', () => {
  const saved = saveFeedback({
    kind: 'rant',
    message: ' It breaks: password=hunter2hunter2 ',
    contact: ' ',
    diagnostics: {
      appVersion: '1.2',
      platform: 'linux',
      language: 'ar',
      workspacesOpened: 'abc',
      home: '/h',
    },
  })
  const [name = ''] = readdirSync(feedbackPath())
  const file = join(feedbackPath(), name)
  // The unknown kind becomes "other", the blank contact is left out and "home" is dropped. "abc"
  // and the absent sessions both count as 0.
  expect(JSON.parse(readFileSync(file, 'utf8'))).toEqual({
    id: name.replace('.json', ''),
    at: expect.any(Number),
    kind: 'other',
    message: expect.stringMatching(/^It breaks: .*«redacted»$/),
    diagnostics: { appVersion: '1.2', platform: 'linux', language: 'ar', workspacesOpened: 0, sessions: 0 },
    status: 'new',
    redacted: 1,
    sanitized: true,
  })
  expect(saved).toEqual({ ok: true, entry: listFeedback()[0] })
  expect(statSync(file).mode & 0o777).toBe(0o600)
})

// " hi " has two characters once trimmed, one short of the minimum.
test.each([undefined, {}, { message: ' hi ' }])('%j says nothing', (request) => {
  expect(saveFeedback(request)).toEqual({ ok: false, error: 'Message is required.' })
})

test('the newest two hundred stay, and come first', () => {
  mkdirSync(feedbackPath())
  writeFileSync(join(feedbackPath(), 'a-broken.json'), '{')
  // The 200th save makes 201 files, and the broken one goes because "a-" sorts before "fb-". The
  // 201st save pushes out No. 0, which leaves 1 to 200.
  for (let at = 0; at < 201; at++) saveFeedback({ message: `No. ${at}` }, Date.UTC(2030, 0, 1) + at)
  expect(listFeedback().map(({ message }) => message)).toEqual(
    Array.from({ length: 200 }, (_, at) => `No. ${200 - at}`),
  )
  expect(readdirSync(feedbackPath())).toHaveLength(200)
})

test('an entry as people send it on', () => {
  const entry = {
    id: 'fb-1',
    at: 0,
    kind: 'feature',
    message: 'More colours',
    contact: 'me@example.com',
    diagnostics: { appVersion: '1.2', platform: 'linux', language: 'en', sessions: 3 },
    sanitized: true,
  }
  expect(feedbackToMarkdown(entry).split('\n')).toEqual([
    '# Feature idea',
    '',
    'More colours',
    '',
    '- id: fb-1',
    '- date: 1970-01-01T00:00:00.000Z',
    '- contact: me@example.com',
    '- app: Varova 1.2 (linux, en)',
    '- workspaces opened: 0',
    '- sessions: 3',
    '- secrets redacted: 0',
  ])
  // Without diagnostics, contact or the sanitized mark, their lines are absent rather than empty.
  expect(feedbackToMarkdown({}).split('\n')).toEqual([
    '# Other',
    '',
    '',
    '',
    '- id: unknown',
    '- date: unknown',
  ])
})
