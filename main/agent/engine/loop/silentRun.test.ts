/*
 * Runs the loop as a silent pass inside another run and checks what stays with the pass and what
 * reaches the run. Events of the pass land in one list with their turn numbers, those of the run
 * in another, so a leak shows up as an entry in the wrong list. The pass has its own model, key
 * and stop signal, while evidence and cost are looked up on the run.
 */
import { afterEach, expect, test, vi } from 'vitest'
import type { ModelConfig } from '../../../../shared/models/providers.ts'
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
import { offeredToolDefs } from '../../tools/definitions.ts'
import { enqueueUserMessage, queueLength } from '../session/queue.ts'
import { agentLoop } from './agentLoop.ts'

let server: ModelServer | undefined
afterEach(() => server?.close())

/** A silent pass of a run whose own model cannot be reached. */
async function play(
  turns: Script[],
  { maxTurns = 20, provider = 'custom' }: { maxTurns?: number; provider?: ModelConfig['provider'] } = {},
) {
  server = await startModelServer(turns)
  const { run, events } = testRun({ workspace: tempFolder() })
  const steps: [turn: number, event: AgentEvent][] = []
  // Separate from the signal of the run, so that the pass can be stopped alone.
  const stop = new AbortController()
  const { ctx } = toolContext(run.workspace, { sessionId: run.params.sessionId, signal: stop.signal })
  // Not started at once, so a test can first put something into the queue of the session.
  const start = () =>
    agentLoop(run, {
      system: 'You help.',
      messages: [{ role: 'user', text: 'Look for it.' }],
      tools: offeredToolDefs([], 'full'),
      ctx,
      maxTurns,
      silent: {
        model: { provider, model: 'its-own-model' },
        creds: { apiKey: 'its-own-key', baseUrl: server?.url ?? '' },
        signal: stop.signal,
        steps: (event, at) => steps.push([at, event]),
      },
    })
  return { run, events, steps, stop, start, requests: server.requests }
}

test('a silent pass speaks to whoever started it, and costs the run what it costs', async () => {
  const { run, events, steps, start, requests } = await play([
    turn.tool('read_file', { path: 'missing' }, { text: 'Let me look.', thinking: 'Where?' }),
    turn.text('Found it.', { usage: { input: 200, output: 20 } }),
  ])
  enqueueUserMessage(run.params.sessionId, 'For the agent, not for its helper')
  expect(await start()).toMatchObject({ finalText: 'Found it.', stopReason: 'end_turn' })

  // Only that it is at work, once that takes a while.
  expect(events.filter(({ type }) => type !== 'heartbeat')).toEqual([])
  // The pass shares the session but must leave its queue alone, or the helper would swallow a
  // message meant for the agent.
  expect(queueLength(run.params.sessionId)).toBe(1)
  // The failed read_file belongs to the fresh counters of the pass, so those of the run stay
  // untouched.
  expect(run.counters).toMatchObject({ toolCalls: 0, toolFailures: 0, lastToolCallOk: null })
  expect(run.thinking).toEqual({ started: 0, ended: 0 })
  const heard = steps.flatMap(([at, { type }]) => (type === 'heartbeat' ? [] : [`${at} ${type}`]))
  expect(heard).toEqual(['1 think_delta', '1 text_delta', '1 tool_start', '1 tool_result', '2 text_delta'])

  expect(requests[0]).toMatchObject({
    body: { model: 'its-own-model' },
    headers: { authorization: 'Bearer its-own-key' },
  })
  // Evidence is copied only at the top level, so the map of tool usage is still the run's own and
  // records the failure there.
  expect(run.evidence.toolUsage.get('read_file')).toEqual({ ok: 0, fail: 1 })
  expect(run.usage?.attempts).toMatchObject([{ model: 'its-own-model' }, { inputTokens: 200 }])
})

// Each row ends with how the final text must begin. Failures appear in it only where the model
// left no words: behind "It is in" the error is dropped.
test.each<[string, ModelConfig['provider'], Script, string]>([
  ['a failure', 'custom', turn.error(401), '[error: Invalid API key'],
  ['a failure behind some words', 'custom', turn.text('It is in', { stop: 'content_filter' }), 'It is in'],
  ['a refusal', 'anthropic', turn.text('', { stop: 'refusal' }), '[refused: The model refused'],
  ['the last turn', 'custom', turn.tool('tool_help'), ''],
])('the answer of a silent pass after %s', async (_, provider, script, answer) => {
  vi.stubEnv('VAROVA_TURN_RETRY_DELAYS_MS', '0')
  // The script is there twice because the single wait of zero allows a second attempt.
  const { run, events, start } = await play([script, script], { maxTurns: 1, provider })
  const { finalText } = await start()
  // An empty beginning would fit any text, so for the last turn the whole text is compared.
  expect(answer ? finalText.slice(0, answer.length) : finalText).toBe(answer)
  expect(run.sink.errorText).toBeNull()
  expect(events).toEqual([])
})

test('a silent pass that is stopped while its model answers comes back, with its cost', async () => {
  const { run, stop, start } = await play([
    turn.tool('tool_help'),
    () => {
      // Stops the pass when its second request arrives, after the first turn is complete. Only
      // that first turn is booked.
      stop.abort()
      return turn.silence()
    },
  ])
  expect(await start()).toMatchObject({ aborted: true })
  expect(run.usage?.attempts).toHaveLength(1)
  expect(run.signal.aborted).toBe(false)
})

test('the user is asked about a loop, whoever is in it', async () => {
  const { events, start } = await play([...Array(3).fill(turn.tool('tool_help')), turn.text('Done.')])
  await start()
  // The question goes to the events of the run and not to the steps of the pass, and it is all
  // that the user gets to see.
  expect(events).toEqual([{ type: 'doom_loop', tool: 'tool_help', count: 3 }])
})
