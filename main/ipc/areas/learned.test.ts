/*
 * Tests the user model through the same calls that the page makes, on real stores in a temporary
 * folder. Facts are put in with the remember tool, then changed or cleared through the calls, and
 * read back from both places that hold them: the model's patterns and the continuity facts.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { tempFolder } from '../../../test/support/tempFolder.ts'
import { toolWorkspace } from '../../../test/support/toolWorkspace.ts'
import { readContinuity } from '../../agent/memory/continuity/store.ts'
import { loadDNA } from '../../agent/memory/userModel/store.ts'
import { learned } from './learned.ts'

beforeEach(() => {
  // A new folder for each test, or one would find what another has remembered.
  vi.stubEnv('VAVEDI_TEST_USERDATA', tempFolder())
})

/** As the page sends it: its bridge packs the arguments of some members into one record. */
const send = (member: 'dnaClear' | 'dnaFeedback' | 'dnaUpdate', record: object) =>
  (learned[member] as (record: object) => unknown)(record)

/**
 * Two lists of texts, the patterns first and the facts second. A deletion must show in both.
 */
const known = async () => {
  const { facts } = await readContinuity({ scope: 'user' })
  return [(await loadDNA()).patterns.map(({ text }) => text), facts.map(({ text }) => text)]
}

test('what the user takes out of the model leaves no copy, and a folder is cleared alone', async () => {
  const { call, ctx } = toolWorkspace()
  // The second text begins with the first: removing "Prefers pnpm" must not take the longer one
  // along.
  for (const content of ['Prefers pnpm', 'Prefers pnpm over yarn', 'Likes tabs'])
    await call('remember', { content, kind: 'user' })
  const id = (await loadDNA()).patterns.find(({ text }) => text === 'Prefers pnpm')?.id
  expect(await send('dnaUpdate', { section: 'patterns', id })).toEqual({ ok: true })
  const left = ['Prefers pnpm over yarn', 'Likes tabs']
  // Sorted on both sides, since the order in the stores is not what is tested.
  expect((await known()).map((texts) => texts.toSorted())).toEqual([left.toSorted(), left.toSorted()])

  expect(await send('dnaClear', { scope: 'workspace', workspace: ctx.workspace })).toEqual({ cleared: true })
  // Clearing the workspace leaves the two patterns about the user; only the scope 'all' below
  // empties both lists.
  expect((await known())[0]).toHaveLength(2)
  expect(await send('dnaClear', { scope: 'all' })).toEqual({ cleared: true })
  expect(await known()).toEqual([[], []])
})

test('a word about an answer is kept with the answer that it speaks of', async () => {
  const said = { kind: 'praise', note: 'Short and right', context: 'message m1' }
  expect(await send('dnaFeedback', said)).toEqual({ ok: true })
  expect((await loadDNA()).feedback).toMatchObject([said])
  // A note of nothing but a space is turned down, though no kind was given either.
  expect(await send('dnaFeedback', { note: ' ' })).toEqual({ ok: false })
})
