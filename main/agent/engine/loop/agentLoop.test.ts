import { expect, test } from 'vitest'
import type { AgentEvent } from '../../../../shared/run/events.ts'
import { turn } from '../../../../test/support/modelServer/index.ts'
import { notices, playPass as play, stubTools } from '../../../../test/support/playPass.ts'
import { denied, fail, ok } from '../../toolkit/context.ts'
import { enqueueUserMessage, steer } from '../session/queue.ts'

const toolEvents = (events: AgentEvent[]) =>
  events.flatMap((event) =>
    event.type === 'tool_start' || event.type === 'tool_result' ? [`${event.type} ${event.toolCallId}`] : [],
  )

const reads = (...paths: string[]) => ({
  calls: paths.map((path) => ({ name: 'read_file', args: { path } })),
})
const command = (text: string) => turn.tool('run_command', { command: text })

test('a call is run and answered, and the next answer ends the pass', async () => {
  const { run, events, start, requests } = await play([
    turn.tool('tool_help', '', { text: 'Let me look.', usage: { input: 100, output: 10 } }),
    turn.text('That is all.', { usage: { input: 200, output: 20 } }),
  ])
  const result = await start()
  expect(result).toMatchObject({
    finalText: 'That is all.',
    stopReason: 'end_turn',
    aborted: false,
    maxedOut: false,
    usage: { inputTokens: 300, outputTokens: 30, attempts: [{ provider: 'custom', inputTokens: 100 }, {}] },
    lastTurn: { inputTokens: 200, outputTokens: 20 },
  })
  expect(requests[1]?.conversation.map(({ role }) => role)).toEqual(['user', 'assistant', 'tool'])
  expect(toolEvents(events)).toEqual(['tool_start call_1', 'tool_result call_1'])
  expect(run.counters).toMatchObject({ toolCalls: 1, toolFailures: 0, lastToolCallOk: true })
})

test('calls that only read run side by side and are answered in their order', async () => {
  let release = () => {}
  const last = new Promise<void>((resolve) => {
    release = resolve
  })
  stubTools({
    read_file: async ({ path }) => {
      if (path === 'c') release()
      else await last
      return ok(`text of ${path}`)
    },
  })
  const { run, events, start, requests } = await play([
    reads('a', 'b', 'c'),
    {
      calls: [
        { name: 'write_file', args: { path: 'src/d', content: '' } },
        { name: 'read_file', args: { path: 'c' } },
      ],
    },
    turn.text('Done.'),
  ])
  await start()
  expect(toolEvents(events)).toEqual([
    ...['tool_start call_1', 'tool_start call_2', 'tool_start call_3'],
    ...['tool_result call_1', 'tool_result call_2', 'tool_result call_3'],
    ...['tool_start call_4', 'tool_result call_4', 'tool_start call_5', 'tool_result call_5'],
  ])
  expect(requests[1]?.conversation.slice(-3).map(({ text }) => text)).toEqual(
    ['a', 'b', 'c'].map((path) => `text of ${path}`),
  )
  expect([...run.evidence.touchedFiles]).toEqual(['src/d'])
})

test('a model without native calls writes them into its answer', async () => {
  const written = (name: string) => `\`\`\`varova-tool\n{"tool":"${name}","args":{}}\n\`\`\``
  const { events, start, requests } = await play([
    turn.text(`I look.\n${written('tool_help')}\n${written('no_such_tool')}`),
    turn.text('Done.'),
  ])
  await start()
  expect(toolEvents(events)).toHaveLength(2)
  expect(requests[1]?.conversation[1]).toEqual({ role: 'assistant', text: 'I look.' })
  expect(notices(events, 'sys')).toEqual([
    '[fallback protocol → executing tool call(s)]',
    '[1 tool-call block(s) could not be parsed — the model was told to re-emit them correctly]',
  ])
})

test('a call that cannot be read is asked for again, twice at most', async () => {
  const damaged = turn.text('```varova-tool\n{"tool":"tool_help","args":{"query":"a"}\n```')
  const { events, start, requests } = await play([
    damaged,
    damaged,
    turn.tool('tool_help'),
    ...Array(3).fill(damaged),
  ])
  expect(await start()).toMatchObject({
    stopReason: 'end_turn',
    finalText: expect.stringContaining('DROPPED'),
  })
  expect(requests).toHaveLength(6)
  expect(requests[1]?.conversation.at(-1)?.text).toMatch(/could not be read/)
  expect(toolEvents(events)).toHaveLength(2)
})

test('a call that failed twice is not run again until something has changed', async () => {
  stubTools({
    run_command: async () => fail('2 tests failed — correct the sum in a.js'),
    edit_file: async () => ok('edited'),
  })
  const edit = turn.tool('edit_file', { path: 'a.js', old_string: 'a', new_string: 'b' })
  const { run, events, start, requests } = await play([
    { calls: [{ name: 'run_command', args: { command: 'npm test' } }] },
    {
      calls: [
        { name: 'run_command', args: { command: 'npm test' } },
        { name: 'read_file', args: '{"pa' },
      ],
    },
    ...[command('npm test'), edit, command('npm test'), turn.text('Done.')],
  ])
  await start()
  // The note stands behind all results: providers refuse a conversation where it comes between them.
  expect(requests[2]?.conversation.slice(-3).map(({ role }) => role)).toEqual(['tool', 'tool', 'user'])
  expect(requests[3]?.conversation.at(-1)?.text).toContain('EXACT TOOL ERROR: 2 tests failed')
  expect(requests[3]?.conversation.at(-1)?.text).toContain('EXACT FIX: correct the sum in a.js')
  expect(toolEvents(events)).not.toContain('tool_start call_4')
  expect(notices(events, 'tool_loop_breaker')).toHaveLength(1)
  expect(run.evidence.commandsRun).toEqual(Array(3).fill({ cmd: 'npm test', ok: false }))
})

test('a command that went well may have mended what failed', async () => {
  stubTools({
    run_command: async ({ command }) => (command === 'make db' ? ok('up') : fail('no database')),
  })
  const { run, start } = await play([
    ...['npm test', 'npm test', 'make db', 'npm test'].map(command),
    turn.text('Done.'),
  ])
  await start()
  expect(run.evidence.commandsRun).toHaveLength(4)
})

test('a stopped loop stays stopped until something has changed', async () => {
  const read: unknown[] = []
  stubTools({
    read_file: async ({ path }) => {
      read.push(path)
      return ok('same')
    },
    edit_file: async () => ok('edited'),
  })
  const edit = turn.tool('edit_file', { path: 'a', old_string: 'a', new_string: 'b' })
  const { run, asked, start } = await play(
    [...Array(5).fill(reads('a')), edit, reads('a'), turn.text('I stop.')],
    { allow: false },
  )
  await start()
  expect(asked).toHaveLength(1)
  expect(read).toEqual(['a', 'a', 'a'])
  expect(run.counters.toolFailures).toBe(0)
})

test('what the user has refused is no failure, and is not asked for a third time', async () => {
  stubTools({ run_command: async (_, ctx) => denied(ctx) })
  const { run, events, start, requests } = await play([
    ...Array(3).fill(command('make mess')),
    turn.text('I leave it.'),
  ])
  await start()
  expect(events.filter(({ type }) => type === 'tool_result')).toMatchObject(Array(2).fill({ refused: true }))
  expect(notices(events, 'tool_loop_breaker')).toEqual([])
  expect(requests[3]?.conversation.at(-1)?.text).toContain('User denied this action')
  expect([run.counters.toolFailures, run.evidence.commandsRun]).toEqual([0, []])
})

test('the user is asked about a call that is made again and again', async () => {
  stubTools({ read_file: async () => ok('same') })
  const { events, asked, start, requests } = await play(
    [reads('a'), reads('a'), reads('a'), turn.text('I stop.')],
    { allow: false },
  )
  await start()
  expect(asked).toMatchObject([{ kind: 'doom_loop', payload: { toolName: 'read_file' } }])
  expect(events).toContainEqual({ type: 'doom_loop', tool: 'read_file', count: 3 })
  expect(requests[3]?.conversation.at(-1)?.text).toMatch(/^\[doom loop stopped\]/)
})

test('the model sees the picture that a tool hands over', async () => {
  const dataUrl = 'data:image/png;base64,iVBORw0='
  stubTools({ read_image: async () => ok(JSON.stringify({ ok: true, dataUrl })) })
  const { start } = await play([turn.tool('read_image', { path: 'a.png' }), turn.text('A dot.')])
  expect((await start()).messages.at(-1)).toMatchObject({
    role: 'tool_result',
    content: '{"ok":true}',
    images: [dataUrl],
  })
})

test('a steer arrives after the calls, a message with the next turn', async () => {
  const { run, events, start, requests } = await play([turn.tool('tool_help'), turn.text('Done.')])
  const { sessionId } = run.params
  stubTools({
    tool_help: async () => {
      enqueueUserMessage(sessionId, 'And the docs?')
      steer(sessionId, 'Use  tabs.')
      return ok('help')
    },
  })
  await start()
  expect(requests[1]?.conversation.slice(-2).map(({ text }) => text)).toEqual([
    '[steered — sent while you were working] Use  tabs.',
    '[user, sent while you were working] And the docs?',
  ])
  const told = events.filter(({ type }) => type === 'steer_injected' || type === 'queued_count')
  expect(told).toEqual([
    { type: 'steer_injected', text: 'Use  tabs.' },
    { type: 'queued_count', n: 1 },
    { type: 'queued_count', n: 0 },
  ])
})

test('a stopped run begins no further call', async () => {
  const { events, abort, start } = await play([
    {
      calls: [
        { name: 'run_command', args: { command: 'one' } },
        { name: 'run_command', args: { command: 'two' } },
      ],
    },
  ])
  stubTools({
    run_command: async () => {
      abort()
      return ok('stopped')
    },
  })
  expect(await start()).toMatchObject({ aborted: true, finalText: '' })
  expect(toolEvents(events)).toEqual(['tool_start call_1', 'tool_result call_1'])
})

test('a pass ends with its turns', async () => {
  const { start } = await play(
    [turn.tool('tool_help', { query: 'a' }), turn.tool('tool_help', { query: 'b' })],
    { maxTurns: 2 },
  )
  const result = await start()
  expect(result).toMatchObject({
    maxedOut: true,
    finalText: expect.stringContaining('step budget was exhausted'),
  })
  expect(result.messages).toHaveLength(5)
})

test('a refusal of the provider is an error, not an answer', async () => {
  const { run, start } = await play([turn.text('No.', { stop: 'refusal' })], {
    params: {
      task: 'chat',
      sessionId: 'refused',
      messages: [],
      model: { provider: 'anthropic', model: 'claude-sonnet-5.5' },
    },
  })
  expect(await start()).toMatchObject({ stopReason: 'refusal', finalText: 'No.' })
  expect(run.sink.errorText).toBe('The model refused to continue this turn (provider refusal).')
})
