/*
 * Checks when a turn without tool calls ends the run and when `isUnfinished` sends the model on.
 * Each test scripts the answers, starts a pass and counts the requests: one more request means
 * that an answer met an objection, and the last message of that request is the note the model was
 * given. The limits matter as much as the objections, since a model that repeats itself must still
 * come to an end. Some counts belong to the run and outlast a pass, which is why some tests start
 * twice.
 */
import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { turn } from '../../../../test/support/modelServer/index.ts'
import { notices, playPass, stubTools } from '../../../../test/support/playPass.ts'
import { testRun } from '../../../../test/support/testRun.ts'
import { ok } from '../../toolkit/context.ts'
import { steer } from '../session/queue.ts'

/**
 * Puts the words among the messages of the run, where `askOf` looks for what the user wants.
 */
const asked = (content: string) => ({
  params: { ...testRun().run.params, messages: [{ id: '1', role: 'user' as const, content, timestamp: 1 }] },
})

test('an answer that was cut goes on where it stopped', async () => {
  const cut = turn.text('one', { stop: 'length' })
  const { events, start, requests } = await playPass([cut, turn.text('two')])
  expect(await start()).toMatchObject({ finalText: 'two', stopReason: 'end_turn' })
  // The cut words stay in the conversation as the model's own, or it could not tell where to go
  // on.
  expect(requests[1]?.conversation.slice(1)).toEqual([
    { role: 'assistant', text: 'one' },
    {
      role: 'user',
      text: expect.stringMatching(
        /^\[system\] Your previous reply was cut off at the max_tokens limit\. CONTINUE/,
      ),
    },
  ])
  expect(notices(events, 'sys')).toEqual(['[continued — output limit reached]'])

  // With a limit of 0 the first cut is already one too many, so the partial answer stands with its
  // stop reason.
  vi.stubEnv('VAROVA_MAX_TOKENS_CONTINUES', '0')
  const other = await playPass([cut])
  expect(await other.start()).toMatchObject({ finalText: 'one', stopReason: 'max_tokens' })
})

test('a paused provider is asked to go on', async () => {
  const { events, start, requests } = await playPass(
    [turn.text('I search.', { stop: 'pause_turn' }), turn.text('Found.')],
    { params: { ...testRun().run.params, model: { provider: 'anthropic', model: 'claude-sonnet-5.5' } } },
  )
  expect(await start()).toMatchObject({ finalText: 'Found.' })
  // A pause carries no note: the model gets its own turn back and nothing else.
  expect(requests[1]?.conversation[1]).toMatchObject({ role: 'assistant', text: 'I search.' })
  expect(notices(events, 'sys')).toEqual(['[provider paused the turn — continuing]'])
})

test('a model that refuses hears twice what it can do, with the words of the user', async () => {
  const refusal = turn.text("I can't do that.")
  const { run, start, requests } = await playPass([refusal, refusal, refusal], asked('Draw  a lamp'))
  // Said after the task, so the notes quote this and not the lamp.
  steer(run.params.sessionId, 'in red')
  expect(await start()).toMatchObject({ finalText: "I can't do that." })
  const notes = requests.slice(1).map(({ conversation }) => conversation.at(-1)?.text)
  // Three refusals, two notes: `once` stops at 2, and the third refusal is taken as the answer.
  expect(notes).toHaveLength(2)
  for (const note of notes) {
    expect(note).toMatch(/^\[SYSTEM — capability correction\]\nYour previous message refused/)
    expect(note).toContain('Available tools include: read_file, run_command… and more.\n')
    expect(note).toContain('\nThe user asked: in red\nExecute the request NOW')
  }
})

test('a model that gives up after a look around is sent back to work', async () => {
  const { start, requests } = await playPass([
    turn.tool('tool_help'),
    turn.text('I cannot go on.'),
    turn.text('Fine, it is small.'),
  ])
  expect(await start()).toMatchObject({ finalText: 'Fine, it is small.' })
  // One tool call is enough to change the note: the list of tools is for a model that has tried
  // none.
  expect(requests[2]?.conversation.at(-1)?.text).toContain('refusal language after inspecting the machine')
})

const CODE = `Put this there:\n\`\`\`js\n${'call()\n'.repeat(6)}\`\`\``

// The first task is work to do, so the draft is sent back, and the "DONE" after it stands because
// no evidence speaks against it. A question may be answered with code alone.
test.each([
  ['Make a page for the shop', 2],
  ['What does a page look like?', 1],
])('code that was only shown, after "%s": %i requests', async (task, requests) => {
  const played = await playPass([turn.text(CODE), turn.text('DONE')], asked(task))
  await played.start()
  expect(played.requests).toHaveLength(requests)
})

test('"DONE" does not hold against the evidence, twice a run', async () => {
  const done = turn.text('DONE')
  const { run, events, start, requests } = await playPass([
    turn.tool('read_file', { path: 'missing.ts' }),
    ...[done, done, done],
    done,
  ])
  // Counts as written though it is not on disk. Together with the failed read, that gives the note
  // both of its reasons.
  run.evidence.touchedFiles.add('gone.ts')
  const { messages } = await start()
  // The read and three times "DONE": two are rejected, the third passes.
  expect(requests).toHaveLength(4)
  expect(requests[2]?.conversation.at(-1)?.text).toContain(
    'contradicts that: The LAST tool call failed (ok:false) — it did not succeed. Files you claimed to write are MISSING on disk: gone.ts. Do NOT',
  )
  expect(notices(events, 'gate')).toEqual(['[completion integrity — bare DONE rejected; finish honestly]'])
  // The count lives on the run, so a second pass gets no new objections and ends after one
  // request.
  await start(messages)
  expect(requests).toHaveLength(5)
})

test('a file that the answer names has to be there, unless it was written and went away', async () => {
  const claim = turn.text('I created docs/$&.md and report.pdf.')
  const { run, start, requests } = await playPass([claim, turn.text('I could not create it.'), claim])
  mkdirSync(join(run.workspace, 'docs'))
  await start()
  expect(requests[1]?.conversation.at(-1)?.text).toContain('nothing exists on disk for report.pdf. Call')

  // One objection of two is spent, so it is the file on disk that lets the same claim pass now,
  // not the limit.
  writeFileSync(join(run.workspace, 'report.pdf'), '')
  await start()
  expect(requests).toHaveLength(3)
})

test('a run ends with an answer, or says that there is none', async () => {
  stubTools({ tool_help: async () => ok('help') })
  // The marker alone is no answer for `isWordless`. The model is asked twice for words, and after
  // the third marker the run writes the closing text itself.
  const { events, start, requests } = await playPass([
    turn.tool('tool_help'),
    ...Array(3).fill(turn.text('GOAL_COMPLETE')),
  ])
  expect(await start()).toMatchObject({
    finalText: expect.stringContaining('stopped because the run ended without a written final answer.'),
  })
  expect(requests).toHaveLength(4)
  expect(notices(events, 'gate')).toHaveLength(2)
})
