/*
 * Runs whole agent runs against a scripted model server and checks what the caller hears, what the
 * model was sent and what is kept on disk. `prepare` gives each run a fresh user data folder,
 * workspace and session. `play` adds a recording caller and waits for the end; tests that must
 * change settings, stop the run or break the caller take the steps one by one. The assertions rest
 * mostly on the order of events: two opening events, then the run's own, and at the end a report
 * followed by `turn_end`.
 */
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterEach, expect, test, vi } from 'vitest'
import type { AgentEvent } from '../../../../shared/run/events.ts'
import type { AgentIO, AgentRunParams } from '../../../../shared/run/run.ts'
import type { ChatMessage } from '../../../../shared/session.ts'
import { DEFAULT_SETTINGS } from '../../../../shared/settings/settings.ts'
import {
  type ModelServer,
  type Script,
  startModelServer,
  turn,
} from '../../../../test/support/modelServer/index.ts'
import { tempFolder } from '../../../../test/support/tempFolder.ts'
import { saveSettings } from '../../../services/settings/store.ts'
import { recordsWritten } from '../records/files.ts'
import { listJournals } from '../records/journalReaders.ts'
import { setSessionGoal } from '../session/goals.ts'
import { enqueueUserMessage, steer } from '../session/queue.ts'
import { runAgent } from './runAgent.ts'

/**
 * Holds one server at a time, which `afterEach` closes. A second `prepare` within one test would
 * overwrite it and leave the first server open.
 */
let server: ModelServer | undefined
afterEach(() => server?.close())

/** A caller that writes down what it hears. */
function caller(given: Partial<AgentIO> = {}) {
  // One controller backs both ways of stopping: `isAborted` polls its signal and `onFetchSignal`
  // hands the signal over, so `stop()` is seen by either. `given` is spread last, so that a test
  // can replace any single callback, such as the decision that otherwise allows everything.
  const events: AgentEvent[] = []
  const stop = new AbortController()
  const io: AgentIO = {
    send: (event) => events.push(event),
    getDecision: async (requestId) => ({ requestId, action: 'allow' }),
    isAborted: () => stop.signal.aborted,
    onFetchSignal: (listen) => listen(stop.signal),
    ...given,
  }
  return { io, events, stop: () => stop.abort() }
}

const says = (content: string): ChatMessage => ({ id: '1', role: 'user', content, timestamp: 1 })

/** A run against a model that plays these turns, in a workspace and with settings of its own. */
async function prepare(turns: Script[], given: Partial<AgentRunParams> = {}) {
  // The user data folder is stubbed first, so a test that saves settings does so after `prepare`;
  // saved earlier, they would not belong to this run's folder.
  vi.stubEnv('VAVEDI_TEST_USERDATA', tempFolder())
  server = await startModelServer(turns)
  const params: AgentRunParams = {
    task: 'chat',
    sessionId: crypto.randomUUID(),
    messages: [says('Do it.')],
    model: { provider: 'custom', model: 'scripted-model' },
    workspace: tempFolder(),
    baseUrl: server.url,
    ...given,
  }
  return { params, requests: server.requests }
}

/**
 * For runs that need no change between setup and start. `report` is the first `task_report` and
 * undefined if none came, which is why the tests read it with `?.` or match it as a whole.
 */
async function play(turns: Script[], given: Partial<AgentRunParams> = {}) {
  const { params, requests } = await prepare(turns, given)
  const { io, events } = caller()
  await runAgent(params, io)
  return { events, requests, report: events.find((event) => event.type === 'task_report') }
}

const types = (events: AgentEvent[]) => events.map(({ type }) => type)

/**
 * What `runAgent` emits before it even looks at the model. Other tests skip these two with
 * `slice(2)`.
 */
const START: AgentEvent[] = [
  { type: 'sys_notice', kind: 'run_start', text: 'Starting…' },
  { type: 'heartbeat', phase: 'preparing' },
]

test.each([
  ['en', 'No model configured. Check Settings → AI providers.'],
  ['ar', 'لا يوجد نموذج مُعدّ. افتح الإعدادات ← مزودو الذكاء الاصطناعي واختر نموذجاً.'],
])('without a model the run says so (%s)', async (language, message) => {
  const { params } = await prepare([], { model: { provider: 'custom', model: '' } })
  saveSettings({ ...DEFAULT_SETTINGS, language })
  const { io, events } = caller()
  // Not awaited here on purpose: an async function runs synchronously up to its first `await`, so
  // the opening events must already be recorded when the call returns its promise.
  const ended = runAgent(params, io)
  // Before anything is waited for.
  expect(events.slice(0, 2)).toEqual(START)
  await ended
  expect(events.slice(2)).toEqual([
    { type: 'error', message, code: 'NO_MODEL' },
    expect.objectContaining({
      type: 'task_report',
      outcome: 'error',
      summary: message,
      nextSteps: [expect.any(String)],
    }),
    { type: 'turn_end' },
  ])
})

// The exact list after the opening events shows that the run ends without any text, and the empty
// `requests` that the missing key was noticed before the server was contacted.
test('a provider that needs a key is not asked without one', async () => {
  const message = 'No API key for "openai". Open Settings → AI providers, paste your openai key, then retry.'
  const { events, report, requests } = await play([], { model: { provider: 'openai', model: 'gpt-4o' } })
  expect(types(events).slice(2)).toEqual(['error', 'task_report', 'turn_end'])
  expect(report).toMatchObject({ outcome: 'error', summary: expect.stringContaining(message) })
  expect(requests).toEqual([])
})

test('an answer without tools ends in its figures, one report and the end of the turn', async () => {
  const { events, report } = await play([turn.text('Hello.')])
  // The text is held back in the sink for a moment, but pending text goes out before any other
  // event, so it still comes ahead of `message_end`.
  expect(types(events).slice(-4)).toEqual(['text_delta', 'message_end', 'task_report', 'turn_end'])
  expect(report).toMatchObject({
    outcome: 'completed',
    summary: 'Hello.',
    files: [],
    commands: [],
    nextSteps: ['Send a follow-up message for changes or a deeper pass.'],
    partial: false,
  })
})

test('a provider that fails in the second turn gives one error, which the report repeats', async () => {
  const { events, report } = await play([turn.tool('tool_help'), turn.error(402)])
  // The first turn succeeds with a tool call, so the 402 meets a run that is well under way. Only
  // the three closing types are compared, as the tool call brings events of its own.
  const error = events.find((event) => event.type === 'error')
  expect(types(events).filter((type) => ['error', 'task_report', 'turn_end'].includes(type))).toEqual([
    'error',
    'task_report',
    'turn_end',
  ])
  expect(report).toMatchObject({ outcome: 'error', summary: expect.stringMatching(/^Insufficient credits/) })
  // If there were no error event, the fallback '?' makes this fail. An empty string would not do,
  // because every summary starts with it.
  expect(report?.summary.startsWith(error?.message ?? '?')).toBe(true)
})

/**
 * An answer with no text, stopped by the provider's filter. The table below scripts it twice, so
 * that a repeated request meets the same block.
 */
const filtered = turn.text([], { stop: 'content_filter' })

test.each([
  ['a refused key', [turn.error(401)], 'invalid_key', /^Invalid API key \(401\)/],
  ['an unknown model', [turn.error(404)], 'not_found', /^Model not found \(404\): scripted-model/],
  ['a blocked answer', [filtered, filtered], 'content_filter', /^The provider safety filter blocked/],
])('%s travels as what it is, beside the sentence', async (_, turns, code, message) => {
  // Brings the delays between retries to zero, so that a turn which is tried again does not slow
  // the test.
  vi.stubEnv('VAROVA_TURN_RETRY_DELAYS_MS', '0')
  const { events } = await play(turns)
  expect(events).toContainEqual({ type: 'error', code, message: expect.stringMatching(message) })
})

test('a failed call on the way does not make a finished run an error', async () => {
  const { report } = await play([turn.tool('read_file', { path: 'none' }), turn.text('It is missing.')])
  expect(report).toMatchObject({ outcome: 'completed', toolsUsed: [{ name: 'read_file', fail: 1 }] })
})

// The sink catches what the caller throws and goes on. As no event can be recorded here, the proof
// is the journal: `recordsWritten` is awaited before reading, and the array match also demands
// that there is exactly one.
test('a caller that throws at every event does not keep the run from its end', async () => {
  const { params } = await prepare([turn.text('Hello.')])
  const { io } = caller({
    send() {
      throw new Error('gone')
    },
  })
  await runAgent(params, io)
  await recordsWritten()
  expect(listJournals()).toMatchObject([{ sessionId: params.sessionId, outcome: 'completed' }])
})

// With one turn a pass and a limit of 2, the default mode makes the first pass and then rounds 1
// and 2, three passes in all; the five scripted turns are more than these need. In plan mode
// `goesOn` refuses at once, whatever the limit, so no notice is sent.
test.each([
  ['default', ['round 1', 'round 2']],
  ['plan', []],
] as const)('a pass that has used up its turns is followed by another: mode %s', async (mode, rounds) => {
  vi.stubEnv('VAROVA_MAX_CONTINUE_ROUNDS', '2')
  const { params } = await prepare(Array(5).fill(turn.tool('tool_help')), { mode })
  saveSettings({ ...DEFAULT_SETTINGS, agent: { ...DEFAULT_SETTINGS.agent, maxTurns: 1 } })
  const { io, events } = caller()
  await runAgent(params, io)
  const notices = events.flatMap((event) =>
    event.type === 'sys_notice' && event.kind === 'continue' ? [event.text] : [],
  )
  expect(notices).toEqual(
    rounds.map((round) => `\n\n[auto-continue · ${round} — working through the remaining plan]\n`),
  )
})

// Queue and goal are kept by session, so they can be set before `play` as long as it gets the same
// `sessionId`. The two queued messages must keep their order and stand before the request itself.
test('the model reads what was sent before the run first, and the goal last', async () => {
  const sessionId = crypto.randomUUID()
  enqueueUserMessage(sessionId, 'one')
  enqueueUserMessage(sessionId, 'two')
  setSessionGoal(sessionId, 'Ship it')
  const { events, requests, report } = await play([turn.text('Done.\nGOAL_COMPLETE')], { sessionId })
  expect(requests[0]?.conversation.map(({ text }) => text)).toEqual([
    expect.stringMatching(/one$/),
    expect.stringMatching(/two$/),
    'Do it.',
    expect.stringMatching(/^\[active goal\] Ship it\n/),
  ])
  expect(events).toContainEqual({ type: 'queued_count', n: 0 })
  expect(events).toContainEqual({ type: 'goal_done', goal: 'Ship it' })
  // The marker line counts as the sign that the goal is met and is taken out of what the user
  // reads.
  expect(report?.summary).toBe('Done.')
})

test('what nobody has answered is asked last', async () => {
  const sessionId = crypto.randomUUID()
  const row = { id: 'a', timestamp: 1 }
  // The history ends with an answer, so the steered message is the one thing still open. It has to
  // come after that answer to be the last thing the model reads.
  const messages = [
    { ...row, role: 'user' as const, content: 'Do it.' },
    { ...row, role: 'assistant' as const, content: 'Done.' },
  ]
  steer(sessionId, 'And the docs?')
  const { events, requests } = await play([turn.text('Those too.')], { sessionId, messages })
  expect(requests[0]?.conversation.at(-1)?.text).toMatch(/And the docs\?$/)
  expect(events).toContainEqual({ type: 'steer_injected', text: 'And the docs?' })
})

test('the prompt holds the memory, the files of the workspace once', async () => {
  const { params, requests } = await prepare([turn.text('Hello.')], { memory: 'I like tabs.' })
  writeFileSync(join(params.workspace ?? '', 'PLIMO.md'), 'Spaces here.')
  // The same words as the `memory` parameter but for the line break at the end. The prompt must
  // not hold them a second time under a heading for this file.
  writeFileSync(join(params.workspace ?? '', 'MEMORY.md'), 'I like tabs.\n')
  await runAgent(params, caller().io)
  expect(requests[0]?.system).toContain('I like tabs.\n\n[PLIMO.md]\nSpaces here.')
  expect(requests[0]?.system).not.toContain('[MEMORY.md]')
})

test('a conversation is folded into a summary that nobody sees being written', async () => {
  const { events } = await play([turn.text('## Goal\nAll of it.')], { task: 'compact' })
  // The full list after the opening events: no `text_delta` and no `message_end`, though the model
  // did write the summary as text.
  expect(types(events).slice(2)).toEqual(['compaction_done', 'task_report', 'turn_end'])
  expect(events[2]).toEqual({ type: 'compaction_done', summary: '## Goal\nAll of it.' })
})

/**
 * A refusal that names the context length both in its words and in its code.
 */
const TOO_LONG = turn.error(400, {
  error: { message: "This model's maximum context length is 8192 tokens.", code: 'context_length_exceeded' },
})

// The limit shows itself in two ways: as a failed request, or as an answer that begins well and is
// cut with a stop reason. Both must end in the same code and advice, and count as partial.
test.each([
  ['a refusal', 'custom', TOO_LONG],
  ['a cut answer', 'anthropic', turn.text('Half an', { stop: 'model_context_window_exceeded' })],
] as const)(
  'a conversation that is too long for the model ends with advice: %s',
  async (_, provider, last) => {
    const { events, report } = await play([last], {
      model: { provider, model: 'scripted-model' },
      apiKey: 'key',
    })
    expect(events).toContainEqual({
      type: 'error',
      code: 'context_full',
      message: expect.stringContaining('Use "Compact"'),
    })
    expect(report).toMatchObject({ outcome: 'error', partial: true, stopReason: 'context_full' })
  },
)

test('a conversation that is too long can still be folded', async () => {
  const dataUrl = 'data:image/png;base64,iVBORw0='
  // Stands in the call's arguments and again in its result, so the rows come to over 100,000
  // characters.
  const file = 'x'.repeat(50_000)
  const row = { id: '1', role: 'tool', toolCallId: 'a', toolName: 'write_file', timestamp: 1 } as const
  const messages: ChatMessage[] = [
    { ...says('Write it.'), images: [dataUrl] },
    { ...row, kind: 'tool_call', content: JSON.stringify({ path: 'a', content: file }) },
    { ...row, kind: 'tool_result', content: file },
  ]
  const { events, requests } = await play([TOO_LONG, turn.text('## Goal')], { task: 'compact', messages })
  expect(events).toContainEqual({ type: 'compaction_done', summary: '## Goal' })
  // The first request was refused as too long; this is the second. It can stay below 5,000
  // characters only if both copies of the file were cut down.
  expect(JSON.stringify(requests[1]?.body).length).toBeLessThan(5_000)
  expect(requests[1]?.conversation.at(-1)?.text).toMatch(/summary of this conversation now/)
})

// An empty conversation is no failure and has no turn scripted for it. A summary of nothing but
// white space is one, since it would replace the conversation with nothing.
test.each([
  ['nothing to fold', [], [], 'completed', 'Nothing to compact.'],
  ['a blank summary', [says('Hello?')], [turn.text(' ')], 'error', 'Compaction stream error.'],
])('%s', async (_name, messages, turns, outcome, summary) => {
  const { report } = await play(turns, { task: 'compact', messages })
  expect(report).toMatchObject({ outcome, summary: expect.stringContaining(summary) })
})

test('a run that is stopped while the user is asked ends as aborted', async () => {
  const { params } = await prepare([
    turn.tool('write_file', { path: 'a.txt', content: 'a' }),
    turn.text('No.'),
  ])
  // `stop` comes out of the same call that takes this callback. That works because the callback
  // runs only later, when the write asks for permission. The run is thus already stopped when the
  // denial arrives, and must end as aborted rather than go on to the second turn.
  const { io, events, stop } = caller({
    async getDecision() {
      stop()
      return { requestId: '', action: 'deny' }
    },
  })
  await runAgent(params, io)
  expect(types(events).slice(-3)).toEqual(['aborted', 'task_report', 'turn_end'])
  expect(events.at(-2)).toMatchObject({ outcome: 'aborted' })
})
