/*
 * Checks the commit message and the review against real repositories, with a mock in place of the
 * model. The mock keeps its requests, so the tests can look both at the reply a caller gets and at
 * the diff a model would have been shown. Where there is nothing to send or the base is refused,
 * they also check that no model was asked.
 */
import { expect, test, vi } from 'vitest'
import type { CompletionParams } from '../../../shared/bridge/models.ts'
import { gitRepo } from '../../../test/support/gitRepo.ts'
import { tempFolder } from '../../../test/support/tempFolder.ts'
import { generateCommitMessage, reviewWorkingTree } from './aiTexts.ts'

const says = (text: string) => vi.fn(async (_: CompletionParams) => ({ ok: true as const, text }))

test('a commit message is made of what is staged, else of all changes, else not at all', async () => {
  const { root, put, git } = gitRepo({ 'a.txt': 'a\n' })
  // A reply that breaks the rules on purpose: fenced, with a subject of 146 characters, a blank
  // line and one line too many.
  const model = says(`\`\`\`text\nfeat: ${'a'.repeat(140)}\n\nb\nc\nd\n\`\`\``)
  const asked = () => model.mock.lastCall?.[0].context ?? ''
  expect(await generateCommitMessage(root, model)).toMatchObject({
    ok: false,
    error: expect.stringMatching(/^Nothing to commit: /),
  })
  expect(model).not.toHaveBeenCalled()

  put({ 'a.txt': 'A\n', 'new.txt': 'N\n' })
  // The subject is cut to 100 characters, 6 for "feat: " and 94 for the rest. The fences and the
  // blank line go, and "d" would be the fourth line.
  const message = `feat: ${'a'.repeat(94)}\nb\nc`
  expect(await generateCommitMessage(root, model)).toEqual({ ok: true, message })
  // Nothing is staged yet, so the edit of the tracked file comes first and the untracked file
  // behind it.
  expect(asked()).toMatch(/\+A\n.*\+N\n/s)
  git('add', 'a.txt')
  await generateCommitMessage(root, model)
  // Without the m flag, $ is the very end of the text: once a.txt is staged, new.txt is no longer
  // sent.
  expect(asked()).toMatch(/\+A\n$/)
})

test('of a file with credentials a model learns no more than that it has changed', async () => {
  const { root, put } = gitRepo({ 'pkg/.env': 'KEY=old-key\n' })
  // A tracked and an untracked file with credentials, the latter under a folder with a blank in
  // its name, and a plain file whose text must still get through.
  put({ 'pkg/.env': 'KEY=new-key\n', 'a b/.env.local': 'KEY=third-key\n', 'new.txt': 'N\n' })
  const model = says('Fine.')
  await generateCommitMessage(root, model)
  await reviewWorkingTree(root, '', model)
  for (const [{ context }] of model.mock.calls) {
    expect(context).toMatch(/pkg\/\.env.*\+N\n/s)
    // All three values end in "-key", so one check covers the old, the new and the untracked one,
    // in both requests.
    expect(context).not.toContain('-key')
  }
})

test('a review reads new files too, up to its limit', async () => {
  const { root, put } = gitRepo({ 'a.txt': 'a\n', '.gitignore': 'own\n' })
  const model = says('Fine.')
  expect(await reviewWorkingTree(root, '', model)).toEqual({ ok: true, review: 'No changes to review.' })
  expect(model).not.toHaveBeenCalled()

  // A name with a leading dash must be taken for a path, not an option, and "own" is ignored by
  // git, so it must stay out.
  put({ 'new.ts': 'fresh()\n', '-o.ts': 'dash()\n', own: 'secret\n' })
  expect(await reviewWorkingTree(root, '', model)).toEqual({ ok: true, review: 'Fine.' })
  const context = model.mock.lastCall?.[0].context ?? ''
  expect(context).toContain('+fresh()')
  expect(context).toContain('+dash()')
  expect(context).not.toContain('secret')

  put({ 'a.txt': 'x'.repeat(50_000) })
  await reviewWorkingTree(root, 'main', model)
  // The exact length shows that the cut is made at the cap, even with a far longer line.
  expect(model.mock.lastCall?.[0].context).toHaveLength(12_000)
})

// The first two are refused for their form, before git runs. The third is well formed, so the
// refusal comes from git and has to name the ref.
test.each([
  ['-p', /^INVALID_REF: /],
  ['a..b', /^INVALID_REF: /],
  ['none', /^Could not read the diff for review: .*none.*Check the base ref and retry\.$/],
])('a review against "%s" is refused', async (base, error) => {
  const model = says('')
  expect(await reviewWorkingTree(gitRepo({ a: '' }).root, base, model)).toEqual({
    ok: false,
    error: expect.stringMatching(error),
  })
  expect(model).not.toHaveBeenCalled()
})

test('without a repository there is nothing to review, and no lecture about git', async () => {
  expect(await reviewWorkingTree(tempFolder(), '', says(''))).toEqual({
    ok: false,
    error: 'This folder is no git repository, so there are no changes to review.',
  })
})

test('why a model gave no answer is told without its credentials', async () => {
  const { root, put } = gitRepo({ a: 'a\n' })
  put({ a: 'b\n' })
  // The provider's text has no full stop, and the sentence around it adds one.
  const error = 'HTTP 401 token=abc123'
  const told = ': HTTP 401 token=***. Check the provider/key in Settings → AI providers and retry.'
  expect(await generateCommitMessage(root, async () => ({ ok: false, error }))).toEqual({
    ok: false,
    error: `AI provider did not return a commit message${told}`,
  })
  // A model that rejects takes the other way, through the catch: there is no hint about the
  // provider, but the token is masked all the same.
  const broken = () => Promise.reject(new Error(error))
  expect(await reviewWorkingTree(root, '', broken)).toEqual({
    ok: false,
    error: 'Could not review the changes: HTTP 401 token=***',
  })
})
