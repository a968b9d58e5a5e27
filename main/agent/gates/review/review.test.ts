/*
 * Runs the working-diff review end to end against a scripted model server and temporary folders,
 * then checks the parser and the report on their own. The helper returns the review result
 * together with the last message of each request that the server got. A test can thus tell what
 * the model was shown, or that it was not asked at all.
 */
import { expect, onTestFinished, test } from 'vitest'
import { gitRepo } from '../../../../test/support/gitRepo.ts'
import { startModelServer, type Turn, turn } from '../../../../test/support/modelServer/index.ts'
import { tempFolder } from '../../../../test/support/tempFolder.ts'
import { parseReviewFindings } from './findings.ts'
import { renderReviewReportMarkdown } from './report.ts'
import { reviewWorkingDiff } from './review.ts'

async function review(workspace: string, ...turns: Turn[]) {
  const server = await startModelServer(turns)
  // Registered before the review starts, so the server is closed even when the test fails halfway.
  onTestFinished(() => server.close())
  const model = { provider: 'custom', model: 'scripted-model' } as const
  const result = await reviewWorkingDiff(workspace, { model, baseUrl: server.url }, { maxRetries: 0 })
  return { result, asked: server.requests.map(({ conversation }) => conversation.at(-1)?.text) }
}

/**
 * Already in normalized form, so it serves both as the model's scripted answer and as the finding
 * expected from it.
 */
const MAJOR = { severity: 'major', file: 'a.js', line: 3, note: 'never closed' }

test('a model reads what has changed, with the names of new files', async () => {
  const { root, put } = gitRepo({ 'a.js': 'one\n' })
  put({ 'a.js': 'two\n', 'new file.js': 'new' })
  const { result, asked } = await review(root, turn.text(`\`\`\`json\n${JSON.stringify([MAJOR])}\n\`\`\``))
  // The s flag lets the dots cross line breaks, so one pattern fixes the order: opening words,
  // changed lines, then the name of the new file.
  expect(asked).toEqual([expect.stringMatching(/^Review this working diff\..*-one\n\+two.*new file\.js/s)])
  expect(result).toEqual({ ok: true, findings: [MAJOR], summary: '1 finding: 1 major.' })
})

test('new files count before the first commit too', async () => {
  const { root, put } = gitRepo()
  put({ 'new.js': 'new' })
  const { result, asked } = await review(root, turn.text('[]'))
  // There is no HEAD to compare with yet, so the prompt can only carry the list of untracked
  // files.
  expect(asked).toEqual([expect.stringContaining('- new.js')])
  expect(result.summary).toBe('No issues found — the diff looks clean.')
})

test('without changes, or without a repository, no model is asked', async () => {
  const clean = await review(gitRepo({ 'a.js': 'one' }).root)
  expect(clean).toMatchObject({ result: { ok: true, clean: true }, asked: [] })
  const { result, asked } = await review(tempFolder())
  expect(result.error).toBe('Not a git repository (or git missing) — nothing to review.')
  expect(asked).toEqual([])
})

// The empty answer is caught by the check for blank text, the refusal by its stop reason although
// it does contain words.
test.each([
  ['fails', turn.error(401)],
  ['says nothing', turn.text('')],
  ['refuses', turn.text('I will not read this.', { stop: 'content_filter' })],
])('a model that %s has reviewed nothing', async (_, answer) => {
  const { root, put } = gitRepo({ 'a.js': 'one' })
  put({ 'a.js': 'two' })
  expect((await review(root, answer)).result).toMatchObject({ ok: false, findings: [] })
})

// Among the cases: an unknown severity falls back to minor, a line given as text becomes a number,
// a numeric note becomes text, and records without a file or a note are dropped.
test.each<[string, unknown[]]>([
  ['', []],
  ['[]', []],
  ['All is well.', []],
  [`Here: ${JSON.stringify([MAJOR])} Bye.`, [MAJOR]],
  // Cut off: what was said before still counts.
  [`[${JSON.stringify(MAJOR)}, {"severity":"crit`, [MAJOR]],
  [
    '[{"severity":"blocker","file":"a.js","line":"12","note":"x"}]',
    [{ severity: 'minor', file: 'a.js', line: 12, note: 'x' }],
  ],
  [
    '[{"file":"a.js","line":0,"note":7},{"file":"a.js"},{"note":"x"},null]',
    [{ severity: 'minor', file: 'a.js', note: '7' }],
  ],
  [
    '1. [Major] src/a.js:42 — never closed\n- nit ** b.py\n- critical something else',
    [
      { severity: 'major', file: 'src/a.js', line: 42, note: 'never closed' },
      { severity: 'nit', file: 'b.py', note: '(no note)' },
    ],
  ],
])('findings in %j', (answer, findings) => {
  expect(parseReviewFindings(answer)).toEqual(findings)
})

// Fifty equal findings go in and 40 come out: the list is cut, and duplicates are not merged.
test('at most 40 findings', () => {
  expect(parseReviewFindings(JSON.stringify(Array(50).fill(MAJOR)))).toHaveLength(40)
})

test('a note stays in its cell of the report', () => {
  const finding = { severity: 'nit' as const, file: 'a.js', note: 'a | b\nc' }
  // The blank cell before the note is the line number, which this finding does not have.
  expect(renderReviewReportMarkdown({ ok: true, findings: [finding] })).toContain(
    '| nit | a.js |  | a \\| b c |',
  )
})
