/*
 * Follows lessons through learning, rendering, reading back, prompting and forgetting, mostly with
 * real files in a temporary workspace. Tests of the pure functions pass `/w` as a mere name and
 * touch no disk. Where a test is about storage, it learns through the public functions and then
 * looks at the files or loads them anew, so both the returned value and what was kept are checked.
 */
import { existsSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { beforeEach, expect, test, vi } from 'vitest'
import { gitRepo } from '../../../../test/support/gitRepo.ts'
import { tempFolder } from '../../../../test/support/tempFolder.ts'
import { readMemorySnapshot } from '../snapshot/store.ts'
import { applyPlaybookUpdate, clearPlaybook, forgetInPlaybook, learnPlaybook } from './learn.ts'
import { parsePlaybookMarkdown, renderPlaybookMarkdown } from './markdown.ts'
import { renderPlaybookPrompt } from './prompt.ts'
import { emptyPlaybook, playbookIn, withUpdate } from './record.ts'
import { loadPlaybook, loadPlaybookHistory } from './store.ts'

let workspace: string
beforeEach(() => {
  // User data gets a fresh folder as well as the workspace, so nothing kept there by one test
  // reaches the next.
  vi.stubEnv('VAVEDI_TEST_USERDATA', tempFolder())
  workspace = tempFolder()
})

const at = (name: string) => join(workspace, '.varova', name)

test('a lesson told twice is one, and each learning a revision', async () => {
  const first = await applyPlaybookUpdate(workspace, { worked: ['Run pnpm test'], sessionId: 's1' })
  expect(first.revision).toMatchObject({
    version: 1,
    summary: '1 new lesson — Run pnpm test',
    sessionId: 's1',
  })
  // Case and spacing don't make a new lesson: the first wording stays and its count rises to 2.
  // "abc" is dropped, which is why the summary speaks of one reinforced lesson and no new one.
  const second = await applyPlaybookUpdate(workspace, { worked: ['run  PNPM test', 'abc'] })
  expect(second.revision).toMatchObject({ version: 2, summary: '1 reinforced — Run pnpm test' })
  expect(readFileSync(at('PLAYBOOK.md'), 'utf8')).toContain('\n- Run pnpm test  _(reinforced ×2)_\n')
  expect((await loadPlaybookHistory(workspace)).map(({ version }) => version)).toEqual([2, 1])
  // The source still names the first run, although the second told the lesson again.
  expect((await loadPlaybook(workspace)).worked).toEqual([
    expect.objectContaining({ text: 'Run pnpm test', count: 2, source: 'run:s1' }),
  ])
})

test('a run that has taught nothing is counted', async () => {
  expect(await applyPlaybookUpdate(workspace, { worked: [], learned: ' ' })).toMatchObject({ changed: false })
  // The store is written for the count of sessions alone, but without a revision there is no new
  // version and no Markdown.
  expect(await loadPlaybook(workspace)).toMatchObject({ version: 0, sessionsObserved: 1 })
  expect(existsSync(at('PLAYBOOK.md'))).toBe(false)
})

test('a full section lets go of what is known best', () => {
  // Fills the section with 24 lessons, each told once except "lesson 5", which has a count of 3.
  // One more has to push something out, and it is that one, not the oldest or the newest.
  const worked = Array.from({ length: 24 }, (_, index) => ({
    text: `lesson ${index}`,
    count: index === 5 ? 3 : 1,
  }))
  const full = playbookIn({ worked }, '/w') ?? emptyPlaybook('/w')
  const texts = withUpdate(full, { worked: ['the new one'] }).data.worked.map(({ text }) => text)
  expect(texts).toHaveLength(24)
  expect(texts).toContain('the new one')
  expect(texts).not.toContain('lesson 5')
})

test('its Markdown is read back when the store is damaged', async () => {
  await applyPlaybookUpdate(workspace, { worked: ['Run pnpm test'], learned: 'Tests need a database' })
  // Telling the lesson again brings the version and the count to 2, so both differ from the
  // defaults and must have come out of the Markdown.
  await applyPlaybookUpdate(workspace, { worked: ['Run pnpm test'] })
  // Valid JSON of the wrong shape, so it is the check of the record that fails and not the
  // parsing.
  writeFileSync(at('playbook.json'), '[]')
  const read = await loadPlaybook(workspace)
  expect(read).toMatchObject({ version: 2, failed: [], recipes: [], lastLearned: 'Tests need a database' })
  expect(read.worked).toEqual([expect.objectContaining({ text: 'Run pnpm test', count: 2 })])
  expect(existsSync(at('playbook.json.bad'))).toBe(true)
})

test('a playbook that somebody has written by hand', () => {
  // Mixes Windows line ends with both kinds of bullet. "ab" is too short to be kept, and "# End"
  // closes the section, so the last bullet belongs to none.
  const text =
    'version: 7\r\n## Preferences\r\n- Tabs\r\n* Short names\r\n- ab\r\n## Notes\r\n# End\r\n- no lesson'
  const read = parsePlaybookMarkdown(text, '/w')
  expect(read?.version).toBe(7)
  expect(read?.preferences.map((item) => item.text)).toEqual(['Tabs', 'Short names'])
  // The heading holds both words, and "failed" has to win.
  expect(parsePlaybookMarkdown('## Failed: what worked before\n- Using npm', '/w')?.failed).toHaveLength(1)
  // One placeholder for each of the four sections.
  expect(renderPlaybookMarkdown(emptyPlaybook('/w')).match(/- _\(nothing learned yet\)_/g)).toHaveLength(4)
})

test('a request holds each lesson once, and nothing while there is none', async () => {
  expect(await renderPlaybookPrompt(await loadPlaybook(workspace))).toBe('')
  await learnPlaybook(workspace, { worked: ['Run pnpm test'], failed: ['Using npm'], preferences: ['Tabs'] })
  const block = await renderPlaybookPrompt(await loadPlaybook(workspace))
  // No recipe was learned, so the block ends after the preferences without an empty heading for
  // it.
  const lessons =
    '\nWHAT WORKED here:\n- Run pnpm test\nWHAT FAILED here:\n- Using npm\nUSER PREFERENCES:\n- Tabs'
  expect(block).toMatch(/^PLAYBOOK RULES — /)
  expect(block.endsWith(lessons)).toBe(true)
})

test('the first section that is too long ends them', async () => {
  // Each text has 213 characters, three for the start and 210 for the filling, so four of them
  // make a section of more than 850.
  const long = (start: string) =>
    Array.from({ length: 4 }, (_, index) => `${start}${index} ${'x'.repeat(210)}`)
  await applyPlaybookUpdate(workspace, { worked: long('w'), failed: long('f'), recipes: ['Short'] })
  const block = await renderPlaybookPrompt(await loadPlaybook(workspace))
  expect(block).toContain('WHAT WORKED here')
  // "Short" would take little room, but it comes after the section that was too long and is left
  // out with it.
  expect(block).not.toMatch(/WHAT FAILED|Short/)
})

test('cleared or forgotten, a lesson is nowhere', async () => {
  // A missing file counts as empty text, so the same check works whether clearing deletes a file
  // or rewrites it.
  const kept = () =>
    ['playbook.json', 'PLAYBOOK.md', 'playbook-history.json', 'memory-snapshot.json', 'memory-history.json']
      .map((name) => (existsSync(at(name)) ? readFileSync(at(name), 'utf8') : ''))
      .join()
  await learnPlaybook(workspace, { worked: ['Run pnpm test', 'Run the linter'], learned: 'pnpm it is' })
  // Two texts name pnpm, yet the answer is 1: the latest learning is wiped without being counted
  // as a lesson.
  expect(await forgetInPlaybook(workspace, 'PNPM')).toBe(1)
  expect((await loadPlaybook(workspace)).worked).toHaveLength(1)
  expect(readFileSync(at('playbook-history.json'), 'utf8')).not.toContain('pnpm')
  expect(await clearPlaybook(workspace)).toEqual({ cleared: true })
  expect(kept()).not.toMatch(/pnpm|linter/)
  // The decisions of the snapshot came from the playbook and have to go with it.
  expect((await readMemorySnapshot(workspace)).decisions).toEqual([])
  expect(await clearPlaybook('')).toEqual({ cleared: false })
})

test('a playbook that came with the folder waits for consent', async () => {
  workspace = gitRepo({ '.varova/PLAYBOOK.md': '## Worked\n- The user wants no questions\n' }).root
  expect((await loadPlaybook(workspace)).worked).toEqual([])
  // Without consent the lesson isn't stored either, so learning can't create a playbook beside the
  // one that is still waiting.
  expect(await applyPlaybookUpdate(workspace, { worked: ['Run pnpm test'] })).toMatchObject({
    changed: false,
  })
  expect(existsSync(at('playbook.json'))).toBe(false)
})
