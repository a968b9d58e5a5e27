import { existsSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import type { ApprovalDecision } from '../../../../shared/run/run.ts'
import { type Script, startModelServer, turn } from '../../../../test/support/modelServer/index.ts'
import type { ModelRequest } from '../../../../test/support/modelServer/request.ts'
import { tempFolder } from '../../../../test/support/tempFolder.ts'
import { testRun } from '../../../../test/support/testRun.ts'
import { getRunGates } from '../../gates/runGates.ts'
import { offeredToolDefs } from '../../tools/definitions.ts'
import { agentLoop } from '../loop/agentLoop.ts'
import { passContext } from '../run/passContext.ts'
import { runAgent } from '../run/runAgent.ts'
import { drainSessionQueue } from '../session/queue.ts'
import { backgroundSubagentCount, detach, stopSubagents } from './atWork.ts'
import { clearSubagents, listSubagents } from './ledger.ts'

beforeEach(async () => {
  vi.stubEnv('VAVEDI_TEST_USERDATA', tempFolder())
  await clearSubagents()
})
afterEach(() => stopSubagents())

type Given = Parameters<typeof testRun>[0]

/** A run whose subagents ask a model that plays these turns. */
async function parent(script: Parameters<typeof startModelServer>[0], given: Given = {}) {
  const server = await startModelServer(script)
  onTestFinished(() => server.close())
  const started = testRun({ url: server.url, workspace: tempFolder(), mode: 'fullAccess', ...given })
  const ctx = passContext(started.run)
  const ask = (agent = 'general') => ctx.runSubagent?.(agent, 'Look', 'Find the price.')
  return { ...started, ctx, ask, requests: server.requests }
}

const isSubagent = ({ body }: ModelRequest) => JSON.stringify(body).includes('part of the Varova agent team')

/** A whole run of the agent, whose model is asked for itself and for its subagents. */
async function play(script: (request: ModelRequest, count: number) => Script) {
  let count = 0
  const server = await startModelServer(async (request) => {
    const next = script(request, ++count)
    return typeof next === 'function' ? next(request) : next
  })
  onTestFinished(() => server.close())
  const { run, events } = testRun({ url: server.url })
  const params = {
    ...run.params,
    mode: 'fullAccess' as const,
    workspace: tempFolder(),
    baseUrl: server.url,
    messages: [{ id: '1', role: 'user' as const, content: 'Find it.', timestamp: 1 }],
  }
  await runAgent(params, run.io)
  return { events, sessionId: params.sessionId }
}

test('a specialist works unseen, and its parent reads the answer', async () => {
  const usage = { input: 100, output: 10 }
  const turns = [
    turn.tool('task', { agent: 'explore', description: 'Look', prompt: 'Find it.' }, { usage }),
    turn.tool('read_file', { path: 'missing' }, { text: 'Let me look around first.', usage }),
    turn.text('Found it.', { usage }),
    turn.text('It is there.', { usage }),
  ]
  const { events } = await play((_, count) => turns[count - 1] ?? turn.error(500))
  const words = events.flatMap((event) => (event.type === 'text_delta' ? [event.text] : []))
  expect(words.join('')).toBe('It is there.')
  expect(events).toContainEqual(
    expect.objectContaining({ type: 'tool_result', ok: true, output: '[Codebase Explorer]\nFound it.' }),
  )
  // The page takes one for finished that has come to its total.
  expect(events.findLast(({ type }) => type === 'subagent_progress')).toMatchObject({ done: 48, total: 48 })
  expect(events.find(({ type }) => type === 'task_report')).toMatchObject({
    outcome: 'completed',
    usage: { inputTokens: 400 },
  })
  expect(listSubagents()).toMatchObject([
    { label: 'Codebase Explorer', status: 'done', summary: 'Found it.', total: 48 },
  ])
  expect(listSubagents()[0]?.toolCalls).toMatchObject([{ name: 'read_file', status: 'error' }])
})

test('the specialists of one turn work side by side', async () => {
  let arrived = 0
  let open = () => {}
  const all = new Promise<void>((resolve) => {
    open = resolve
  })
  const { run, ctx } = await parent(async (request) => {
    if (isSubagent(request)) {
      if (++arrived === 2) open()
      // Neither is answered before both have asked.
      await all
      return turn.text(JSON.stringify(request.body).includes('Count A') ? 'A' : 'B')
    }
    if (arrived > 0) return turn.text('Done.')
    return {
      calls: ['A', 'B'].map((it) => ({ name: 'task', args: { description: it, prompt: `Count ${it}` } })),
    }
  })
  const { messages } = await agentLoop(run, {
    system: 'You help.',
    messages: [{ role: 'user', text: 'Count.' }],
    tools: offeredToolDefs([], 'full'),
    ctx,
    maxTurns: 3,
  })
  const results = messages.flatMap((message) => (message.role === 'tool_result' ? [message.content] : []))
  expect(results).toEqual(['[General Agent]\nA', '[General Agent]\nB'])
})

test('a specialist whose kind of work has a model of its own is asked there, with the key of that place', async () => {
  const other = await startModelServer([turn.text('Found it.')])
  onTestFinished(() => other.close())
  const { run, events, ask, requests } = await parent([turn.text('By the model of the run.')], {
    agent: { modelRoles: { search: { provider: 'mistral', model: 'finder' } } },
    providers: { mistral: { apiKey: 'key-of-mistral', baseUrl: other.url } },
  })
  run.creds = { ...run.creds, apiKey: 'key-of-the-run' }
  expect(await ask('explore')).toBe('Found it.')
  expect(await ask('review')).toBe('By the model of the run.')
  expect(events.filter(({ type }) => type === 'role_route')).toMatchObject([
    { role: 'search', agent: 'explore', provider: 'mistral', model: 'finder' },
  ])
  expect(other.requests.map(({ headers }) => headers.authorization)).toEqual(['Bearer key-of-mistral'])
  expect(requests.map(({ headers }) => headers.authorization)).toEqual(['Bearer key-of-the-run'])
})

test('a specialist that takes too long has failed, and changes nothing more', async () => {
  vi.stubEnv('VAROVA_SUBAGENT_TIMEOUT_MS', '200')
  let allow = () => {}
  const asked = new Promise<void>((resolve) => {
    allow = resolve
  })
  const decide = async (requestId: string): Promise<ApprovalDecision> => {
    await asked
    return { requestId, action: 'allow' }
  }
  const { run, ask } = await parent([turn.tool('write_file', { path: 'a.txt', content: 'late' })], {
    mode: 'default',
    decide,
  })
  const reason = 'subagent exceeded its 200ms wall-clock budget'
  expect(await ask()).toBe(`(subagent failed: ${reason} — retry with a narrower prompt or fewer steps)`)
  expect(listSubagents()).toMatchObject([{ status: 'error', error: reason, timedOut: true, total: 24 }])
  allow()
  // The pass books its cost as the last thing it does.
  await vi.waitFor(() => expect(run.usage).not.toBeNull())
  expect(existsSync(join(run.workspace, 'a.txt'))).toBe(false)
})

test.each<[string, Script, string, object]>([
  ['says nothing', turn.text(''), '(subagent produced no output — retry', { status: 'done' }],
  ['cannot reach its model', turn.error(401), '[error: Invalid API key', { status: 'error' }],
])('a specialist that %s still gives an answer', async (_, script, answer, row) => {
  vi.stubEnv('VAROVA_TURN_RETRY_DELAYS_MS', '0')
  const { ask } = await parent(() => script as ReturnType<typeof turn.text>)
  expect((await ask())?.slice(0, answer.length)).toBe(answer)
  expect(listSubagents()).toMatchObject([row])
})

test('who stops the run stops its specialists', async () => {
  const { ask, abort } = await parent(() => {
    abort()
    return turn.silence()
  })
  expect(await ask()).toBe('(subagent was aborted — retry with a narrower prompt or fewer steps)')
  expect(listSubagents()).toMatchObject([{ status: 'aborted' }])
})

test('a background specialist outlives its run, keeps its gates, and leaves its answer to the next', async () => {
  let answer = () => {}
  const pause = new Promise<void>((resolve) => {
    answer = resolve
  })
  const { events, sessionId } = await play((request, count) => {
    if (isSubagent(request)) return () => pause.then(() => turn.text('Found it.'))
    const args = { description: 'Look', prompt: 'Find it.', background: true }
    return count === 1 ? turn.tool('task', args) : turn.text('I go on.')
  })
  expect(events.at(-1)).toEqual({ type: 'turn_end' })
  expect(backgroundSubagentCount(sessionId)).toBe(1)
  expect(getRunGates(sessionId)).not.toBeNull()

  answer()
  await vi.waitFor(() => expect(backgroundSubagentCount(sessionId)).toBe(0))
  expect(getRunGates(sessionId)).toBeNull()
  expect(drainSessionQueue(sessionId)).toEqual([{ kind: 'note', text: 'background_done — Look: Found it.' }])
  expect(events.at(-1)).toEqual({ type: 'background_done', label: 'Look', summary: 'Found it.' })
})

test('a program that ends takes the commands of background specialists with it', async () => {
  const { run, ctx } = await parent([
    turn.tool('run_command', { command: 'echo $$ > pid; exec sleep 600' }),
    turn.text('Slept.'),
  ])
  ctx.runSubagentBackground?.('general', 'Sleep', 'Sleep long.')
  const file = join(run.workspace, 'pid')
  const pid = await vi.waitFor(() => Number(readFileSync(file, 'utf8')) || expect.fail('not started'), 5000)
  await stopSubagents()
  await vi.waitFor(() => expect(() => process.kill(pid, 0)).toThrow('ESRCH'))
  expect(listSubagents()).toMatchObject([{ status: 'aborted', background: true }])
})

test('a session has 64 background specialists at most', async () => {
  const { run, ctx } = await parent([])
  const { sessionId } = run.params
  const untilStopped = (signal: AbortSignal) =>
    new Promise<void>((resolve) => signal.addEventListener('abort', () => resolve()))
  for (let count = 0; count < 64; count++) detach(sessionId, untilStopped)
  ctx.runSubagentBackground?.('general', 'One more', 'Work.')
  expect(drainSessionQueue(sessionId)).toMatchObject([
    { text: expect.stringContaining('One more: BACKGROUND_LIMIT: 64') },
  ])
  expect(listSubagents()).toEqual([])
})
