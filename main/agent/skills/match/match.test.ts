/*
 * Pins down how task text becomes tokens, how tokens and file types add up to a score, and how
 * matches are ordered and cut. The scoring tests share a helper that passes a fixed list and an
 * empty workspace, so file types come only from the names a test gives.
 */
import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import type { SkillEntry } from '../../../../shared/learned/skills.ts'
import { tempFolder } from '../../../../test/support/tempFolder.ts'
import { collectWorkspaceFileTypeTokens, fileTypeTokens } from './fileTypes.ts'
import { matchSkills } from './match.ts'
import { matchTokens } from './words.ts'

/**
 * The slug repeats the words of the name, so the separate slug weight adds nothing to the scores
 * expected below.
 */
const skill = (name: string, description: string): SkillEntry => ({
  slug: name.toLowerCase().replaceAll(' ', '-'),
  name,
  description,
  path: '',
  scope: 'builtin',
})
const find = (skills: SkillEntry[], task: string, options = {}) =>
  matchSkills(() => skills, '', task, options)

// "classes" loses just its last letter, "docs" is too short to be cut, and "status" stays whole
// because of its "us".
test.each([
  ['أريد التقارير على الموقع', ['التقارير', 'تقارير', 'الموقع', 'موقع']],
  ['بالعربية', ['بالعربيه', 'العربيه', 'عربيه']],
  ['كِتَاب كتاب', ['كتب', 'تب', 'كتاب', 'تاب']],
  ['Vulnerabilities running classes docs status', ['vulnerability', 'run', 'classe', 'docs', 'status']],
  ['Please make the', []],
])('the words of %s', (text, words) => {
  expect(matchTokens(text)).toEqual(words)
})

const FIXING = skill('Web Verify', 'Check and fix a web page in a real browser')
const CHECKING = skill('Web Verify', 'Check a page in a real browser')
const REPORTS = skill('PDF Reports', 'Build reports as PDF documents')

// 3.5 is "page" (2) plus the generic "fix" (1.5); the pair bug~fix adds nothing, as one side is
// generic. 6 is "verify" in the name (3) plus the field site~web (3).
test.each([
  [FIXING, 'fix the git merge conflict', null],
  [FIXING, 'fix the login bug on this page', [3.5, 'medium']],
  [CHECKING, 'verify the site', [6, 'high']],
  [REPORTS, 'أريد التقارير على الموقع', [3, 'medium']],
  [REPORTS, 'hello there', null],
])('$name for "%s": %j', async (listed, task, found) => {
  // Only the "hello there" row gets a file: its three file type hits would reach the minimum
  // score, yet must not make a match alone.
  const [match] = await find([listed], task, { fileTypes: ['a.pdf'].filter(() => task === 'hello there') })
  expect(match ? [match.score, match.confidence] : null).toEqual(found)
})

test('a match says why, with the files that speak for it', async () => {
  const arabic = skill('Arabic PDF Reports', 'Build right-to-left PDF documents with tables')
  const [match] = await find([arabic], 'Create a PDF report in Arabic', { fileTypes: ['a.pdf', 'b.md'] })
  // Three name words give 9, two shared fields 6, three file type hits 3.
  expect(match).toMatchObject({ score: 18, confidence: 'high' })
  expect(match?.reason).toBe(
    'task terms [pdf, report, arabic] overlap skill name; related concepts [pdf, arabic]; workspace files [.pdf, .md] reinforce [pdf, document, report]',
  )
})

test('of equal matches the first by slug come, three unless told otherwise', async () => {
  const four = ['d', 'b', 'c', 'a'].map((letter) => skill(`Docker ${letter}`, ''))
  const slugs = async (max?: number) => (await find(four, 'docker', { max })).map(({ slug }) => slug)
  expect(await slugs()).toEqual(['docker-a', 'docker-b', 'docker-c'])
  // The limit is clamped to 1 through 10.
  expect(await slugs(0)).toHaveLength(1)
  expect(await slugs(25)).toHaveLength(4)
})

test('a workspace tells its file types down to the second folder', async () => {
  const folder = tempFolder()
  for (const path of ['a/b/c', 'node_modules']) mkdirSync(join(folder, path), { recursive: true })
  for (const path of ['a/b/x.PPTX', 'a/b/c/x.py', 'node_modules/x.go', 'LICENSE'])
    writeFileSync(join(folder, path), '')
  expect(await collectWorkspaceFileTypeTokens(folder)).toEqual(['.pptx', 'pptx', 'presentation', 'slide'])
  expect(fileTypeTokens(['deck.pptx'])).toContain('slide')
})
