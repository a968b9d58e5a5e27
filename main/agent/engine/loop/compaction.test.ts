/*
 * Plays scripted model turns against a model server and checks how `agentLoop` folds a
 * conversation that no longer fits: when a summary is asked for, what replaces the older messages,
 * and what happens when none comes. Summary requests draw their answers from the same script as
 * ordinary turns, so the order of the turns decides which request gets which answer. The checks
 * read the recorded requests, the events, the result and, in one test, the memory kept in the
 * workspace.
 */
import { afterEach, expect, test } from 'vitest'
import type { AgentEvent } from '../../../../shared/run/events.ts'
import {
  type ModelServer,
  type Script,
  startModelServer,
  turn,
} from '../../../../test/support/modelServer/index.ts'
import { tempFolder } from '../../../../test/support/tempFolder.ts'
import { testRun } from '../../../../test/support/testRun.ts'
import { toolContext } from '../../../../test/support/toolContext.ts'
import { readMemorySnapshot } from '../../memory/snapshot/store.ts'
import type { ProviderMessage } from '../../providers/types.ts'
import { offeredToolDefs } from '../../tools/definitions.ts'
import { agentLoop } from './agentLoop.ts'

let server: ModelServer | undefined
afterEach(() => server?.close())

/**
 * An odd length, so that it begins and ends with a user message. At about 1,010 characters each,
 * the 41 messages come to some 41,000, while `tailChars` keeps at most 14,000 (40,000 × 0.35) when
 * no threshold is tuned. That leaves an older part to fold.
 */
const TALK = Array.from({ length: 41 }, (_, at): ProviderMessage => {
  const text = `message ${at} ${'x'.repeat(1_000)}`
  return { role: at % 2 === 0 ? 'user' : 'assistant', text }
})

/** Plays the turns to a run, or to a silent pass of it. */
async function play(
  turns: Script[],
  messages: ProviderMessage[] = [{ role: 'user', text: 'Sort the parser.' }],
  { isSilent = false, ...given }: Parameters<typeof testRun>[0] & { isSilent?: boolean } = {},
) {
  // Kept in the shared variable so that `afterEach` can close it, which holds for one `play` a
  // test.
  server = await startModelServer(turns)
  const { url, requests } = server
  const { run, events } = testRun({ url, workspace: tempFolder(), ...given })
  const { ctx } = toolContext(run.workspace, { sessionId: run.params.sessionId, signal: run.signal })
  const { model } = run.params
  const result = await agentLoop(run, {
    system: 'You help.',
    messages,
    tools: offeredToolDefs([], 'full'),
    ctx,
    maxTurns: 20,
    ...(isSilent && { silent: { model, creds: { baseUrl: url }, signal: run.signal } }),
  })
  return { run, events, requests, result }
}

const folds = (events: AgentEvent[]) => events.filter(({ type }) => type === 'compaction')
/**
 * The reported input stands for the size of the conversation, as `tokensOf` prefers it to a count
 * of characters: after 180,000 the next turn begins with a fold, after 100 it does not.
 */
const lookUp = (used: number, ...ids: string[]): Script => ({
  calls: ids.map((id) => ({ id, name: 'tool_help', args: { query: id } })),
  usage: { input: used, output: 10 },
})

test('a conversation that fills the window is folded, with its task and its pins before the summary', async () => {
  const { run, events, requests, result } = await play([
    turn.tool('pin_context', { text: 'Use tabs', label: 'style' }),
    lookUp(100, 'first'),
    lookUp(180_000, 'a', 'b', 'c'),
    turn.text('## Goal\nSorted.', { usage: { input: 170_000, output: 100 } }),
    lookUp(100, 'e', 'i'),
    lookUp(180_000, 'o', 'u'),
    turn.text('\n## Decisions made\n- Use pnpm\n1) Use PNPM'),
    turn.text('Done.'),
  ])
  expect(requests[1]?.system).toMatch(/\n\n\[PINNED CONTEXT · style\] Use tabs$/)

  // The requests are: pin, `first`, `a b c`, summary, `e i`, `o u`, summary, answer. So 3 and 6
  // are the folds, and 4 and 7 the turns that see their outcome.
  const [, , , summary, next, , again, last] = requests
  expect(summary?.conversation.at(-1)).toMatchObject({
    role: 'user',
    text: expect.stringMatching(/^\[system\] /),
  })
  // Drawn from the latest user messages, here the task alone.
  expect(summary?.system).toMatch(/recent topics: sort, parser\.$/)
  expect(summary?.tools).toEqual([])
  const [first, ...rest] = next?.conversation ?? []
  expect(first?.text).toMatch(
    /^\[PINNED CONTEXT · style\] Use tabs\n\n\[ORIGINAL TASK — still authoritative\]\nSort the parser\..*\n\n## Goal\nSorted\.\n\nCUMULATIVE SESSION MEMORY .*:\n- Sort the parser\.$/s,
  )
  // The kept part begins with the message that made the three calls, so no result is parted from
  // its call.
  expect(rest.map(({ role }) => role)).toEqual(['assistant', 'tool', 'tool', 'tool'])

  // The second fold sends the earlier summary ahead, in place of the message that carried it.
  expect(again?.conversation[0]?.text).toContain(
    '[Previous running summary of the older context:]\n## Goal\nSorted.',
  )
  // `compact` joins both summaries with nothing between them: the line break is the one that opens
  // the second answer.
  expect(last?.conversation[0]?.text).toMatch(
    /## Goal\nSorted\.\n## Decisions made\n.*\n\nCUMULATIVE SESSION MEMORY .*\nKEY DECISIONS:\n- Use pnpm$/s,
  )
  // Two spellings count as one decision met twice, under the first of them.
  expect((await readMemorySnapshot(run.workspace)).decisions).toMatchObject([{ text: 'Use pnpm', count: 2 }])
  // 180,000 tokens of a window of 200,000.
  expect(folds(events)).toMatchObject([{ before: 90 }, { before: 90 }])
  expect(result.finalText).toBe('Done.')
  // The summary call is booked as well: no other turn reports 170,000.
  expect(result.usage.attempts.map(({ inputTokens }) => inputTokens)).toContain(170_000)
})

const TOO_LONG = turn.error(400, "This model's maximum context length is 8192 tokens.")

test.each([false, true])(
  'a conversation that the provider finds too long is folded and sent again (silent: %s)',
  async (isSilent) => {
    const { events, requests, result } = await play(
      [TOO_LONG, turn.text('## Goal'), turn.text('Done.')],
      TALK,
      { isSilent },
    )
    expect(result).toMatchObject({ finalText: 'Done.', stopReason: 'end_turn' })
    // Judged by our own numbers the talk fits, so nothing is folded ahead of the first request.
    // After the error its own size serves as the window, which makes it 100 percent full.
    expect(folds(events)).toMatchObject([{ before: 100 }])
    expect(events.some(({ type }) => type === 'error')).toBe(false)
    expect(requests[2]?.conversation.at(-1)).toEqual(requests[0]?.conversation.at(-1))
  },
)

test('an answer for which the window had no room left goes on after the fold', async () => {
  const { requests, result } = await play(
    [
      turn.text('Half an', { stop: 'model_context_window_exceeded' }),
      turn.text('## Goal'),
      turn.text(' answer.'),
    ],
    TALK,
    {
      params: {
        task: 'chat',
        sessionId: 'cut',
        messages: [],
        model: { provider: 'anthropic', model: 'claude-x' },
      },
    },
  )
  // Words that came before the window was full are kept, and the model is asked to go on from
  // them. They are added after the fold, so they are not summed up.
  expect(requests[2]?.conversation.slice(-2)).toMatchObject([
    { text: 'Half an' },
    { text: expect.stringContaining('CONTINUE EXACTLY') },
  ])
  expect(result.stopReason).toBe('end_turn')
})

// A blank summary is dropped without a word, a broken off one and a thrown error each with their
// own notice. In all three cases the turn then runs on the full conversation.
test.each([
  ['a blank one', [turn.text(' ')], undefined],
  ['a refusal', [turn.text('I cannot.', { stop: 'content_filter' })], /^\[auto-compaction model call failed/],
  ['an error', [turn.error(402)], /^\[compaction failed: /],
])('%s is no summary: the conversation stays', async (_, answers, notice) => {
  const { events, requests } = await play(
    [lookUp(180_000, 'a'), ...answers, turn.text('Done.')],
    TALK.slice(0, 21),
  )
  expect(folds(events)).toEqual([])
  expect(requests.at(-1)?.conversation[0]?.text).toMatch(/^message 0 /)
  const told = events.flatMap((event) =>
    event.type === 'sys_notice' && event.kind === 'compact' ? [event.text.trim()] : [],
  )
  expect(told).toEqual(notice ? [expect.stringMatching(notice)] : [])
})

test('whoever has switched it off folds by hand', async () => {
  // One scripted turn is enough: `compact` gives up before it asks for a summary, and the failed
  // attempt becomes the result.
  const { result } = await play([TOO_LONG], TALK, { agent: { autoCompact: false } })
  expect(result.stopReason).toBe('context_full')
})
