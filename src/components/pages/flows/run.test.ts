/*
 * Drives the gate, the execution and the step list of a run without React or the store. `chat()`
 * plays the conversation: its `send` starts a turn, `change(false)` ends it, and the listener that
 * `executeFlowRun` registers hears both. The execution tests replace one or two of its options to
 * bring about a certain outcome.
 */
import { expect, test, vi } from 'vitest'
import { executeFlowRun, type FlowRunOptions, flowRunGate, flowRunSteps } from './run.ts'

const SLASH = /^This flow prompt starts with “\/”/

// The refusals have an order: "/x" without a session is refused for the session, not for the
// command. A folder of blanks counts as none, and " /w " is handed on as "/w".
test.each([
  ['a global flow', 'global', 'Test', true, '', false, { ok: true, queued: false }],
  ['while the agent works', 'global', 'Test', true, '', true, { ok: true, queued: true }],
  ['one of the folder', 'workspace', 'Test', true, ' /w ', false, { ok: true, queued: false, flowWs: '/w' }],
  ['without a conversation', 'global', '/x', false, '', true, { reason: /^No active session/ }],
  ['a command', 'workspace', ' /deploy', true, '', false, { reason: SLASH }],
  ['without its folder', 'workspace', 'Test', true, ' ', true, { reason: /^Open a workspace first$/ }],
] as const)('%s may run, or says why not', (_, scope, prompt, hasSession, workspace, running, expected) => {
  const gate = flowRunGate({ scope, prompt }, hasSession, workspace, running)
  if ('ok' in expected) return expect(gate).toEqual(expected)
  // `queued` is false for a refused flow even while the agent works.
  expect(gate).toEqual({ ok: false, queued: false, reason: expect.stringMatching(expected.reason) })
})

/** A chat whose running state the test changes. */
function chat(isRunning = false) {
  let hear = (_: boolean) => {}
  const change = (running: boolean) => {
    // Set before the listener is called, so that `isRunning()` already agrees with what it hears.
    isRunning = running
    hear(running)
  }
  const unsubscribe = vi.fn()
  const record = vi.fn(async () => true)
  const options: FlowRunOptions = {
    send: async () => change(true),
    isRunning: () => isRunning,
    subscribe(listener) {
      hear = listener
      return unsubscribe
    },
    record,
    ws: '/w',
  }
  return { change, options, unsubscribe, record }
}

const flow = { id: 'f', prompt: ' Test\n' }
/**
 * A timer task comes after the pending promise steps, so by then the run has sent its prompt and
 * waits for the turn's end.
 */
const nextTask = () => new Promise((resolve) => setTimeout(resolve))

test('a run counts once its turn has ended, not before', async () => {
  const { change, options, unsubscribe, record } = chat()
  const send = vi.fn(options.send)
  const result = executeFlowRun(flow, { ...options, send })
  await nextTask()
  // The prompt goes out as it stands, with its blank and line break.
  expect([send.mock.calls, record.mock.calls]).toEqual([[[flow.prompt]], []])
  change(false)
  expect(await result).toMatchObject({ reason: 'ok', ok: true, settled: true, recorded: true })
  expect(record).toHaveBeenCalledWith('f', '/w')
  expect(unsubscribe).toHaveBeenCalledOnce()
})

test('behind a turn that is under way, it ends with that turn', async () => {
  const { change, options } = chat(true)
  // This `send` starts nothing. The run still counts as having a turn because the chat was running
  // at the outset; from an idle chat the same `send` gives `no-turn`.
  const result = executeFlowRun(flow, { ...options, send: async () => {} })
  await nextTask()
  change(false)
  expect(await result).toMatchObject({ reason: 'ok' })
})

// The `timeout` row calls `done` at once, so the waiting is over while the turn still runs, and
// nobody waits the default 120 seconds.
test.each<[string, Partial<FlowRunOptions>, object]>([
  [
    'send-failed',
    { send: () => Promise.reject(new Error('offline')) },
    { sent: false, detail: 'offline', recorded: false },
  ],
  ['no-turn', { send: async () => {} }, { sent: true, settled: false }],
  ['timeout', { setTimeoutFn: (done) => done() }, { settled: false, recorded: false }],
])('%s: nothing is recorded', async (reason, members, expected) => {
  const { options, unsubscribe, record } = chat()
  expect(await executeFlowRun(flow, { ...options, ...members })).toMatchObject({
    reason,
    ok: false,
    ...expected,
  })
  expect(record).not.toHaveBeenCalled()
  // Every one of these exits passes through the `finally`, so no listener is left on the chat.
  expect(unsubscribe).toHaveBeenCalledOnce()
})

test.each([
  ['refused', async () => false],
  ['failed', () => Promise.reject(new Error('gone'))],
])('a turn within the sending whose record is %s', async (_, record) => {
  const { change, options } = chat()
  // The turn is over before `send` resolves, when `isRunning()` is false again. Only the listener,
  // subscribed before the sending, has noticed it; without that this would be `no-turn`.
  const send = async () => {
    change(true)
    change(false)
  }
  const result = await executeFlowRun(flow, { ...options, send, record })
  expect(result).toMatchObject({ reason: 'record-failed', ok: false, settled: true, recorded: false })
})

test.each([
  ['running', { queued: true }, 'done active active pending pending'],
  ['done', { sent: true, recorded: true }, 'done done done done done'],
  ['error', { sent: false }, 'done active done pending error'],
  ['error', { sent: true, timedOut: true }, 'done done done error error'],
] as const)('the steps of a run: %s %j', (status, info, states) => {
  // After a timeout the third step reads "done" since the run is over, and the fault shows at the
  // recording and the finish.
  const steps = flowRunSteps(status, info)
  expect(steps.map(({ state }) => state).join(' ')).toBe(states)
  expect(steps[2]?.label).toBe('queued' in info ? 'queued behind the active chat turn' : 'agent turn running')
})
