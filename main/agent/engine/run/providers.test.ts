/*
 * Runs whole conversations against a scripted model server that plays each provider and records
 * its requests, its refusals and what it has sealed. `conversation` stands in for the page: it
 * turns events into rows, saves them after a run and loads them before the next, so only what
 * reaches a row and survives the store can be sent back. The tests then compare the recorded
 * requests with those seals, pictures and refusals. `server` is shared and may be replaced within
 * a test.
 */
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { type ModelConfig, PROVIDER_IDS, PROVIDER_PRESETS } from '../../../../shared/models/providers.ts'
import type { AgentEvent } from '../../../../shared/run/events.ts'
import type { AgentRunParams } from '../../../../shared/run/run.ts'
import type { ChatMessage } from '../../../../shared/session.ts'
import {
  type ModelServer,
  type Sealed,
  startModelServer,
  turn,
} from '../../../../test/support/modelServer/index.ts'
import { tempFolder } from '../../../../test/support/tempFolder.ts'
import { load, save } from '../../../services/sessions/store.ts'
import { runAgent } from './runAgent.ts'

// Every provider as strict as the real one: it refuses what it does not know, and reasoning that was lost on the way.

let server: ModelServer
let workspace: string

// The script goes by the last message and not by a count, so every chat run takes two requests:
// one that is answered with two calls, and one with text.
beforeEach(async () => {
  vi.stubEnv('VAVEDI_TEST_USERDATA', tempFolder())
  vi.stubEnv('VAROVA_TURN_RETRY_DELAYS_MS', '0')
  workspace = tempFolder()
  writeFileSync(join(workspace, 'a.txt'), 'The lamp is lit.')
  writeFileSync(join(workspace, 'b.txt'), 'The door is open.')
  // Reads both files at once, then answers.
  server = await startModelServer(({ conversation, provider }) =>
    conversation.at(-1)?.role === 'tool'
      ? turn.text('It is lit.')
      : {
          text: 'I look.',
          calls: [read('a'), read('b')],
          ...(provider === 'custom' && { thinking: 'A lamp?' }),
        },
  )
})
afterEach(() => server.close())

const read = (name: string) => ({ name: 'read_file', args: { path: `${name}.txt` } })

/** A conversation that is saved after each run and read again before the next. */
function conversation() {
  const sessionId = crypto.randomUUID()
  let rows: ChatMessage[] = []
  const row = (more: Partial<ChatMessage>): ChatMessage => ({
    id: crypto.randomUUID(),
    role: 'assistant',
    content: '',
    timestamp: 1,
    ...more,
  })

  /** What the page makes of an event. */
  function hear(event: AgentEvent) {
    const last = rows.at(-1)
    if (event.type === 'text_delta' && last?.role === 'assistant' && !last.kind) last.content += event.text
    else if (event.type === 'text_delta') rows.push(row({ content: event.text }))
    else if (event.type === 'tool_start') {
      // What comes as `kept` goes into the row with its call. Dropped here, it would be missing
      // from the next run's request.
      const { toolCallId, name: toolName, args, kept } = event
      const content = JSON.stringify(args)
      rows.push(
        row({ role: 'tool', kind: 'tool_call', toolCallId, toolName, content, ...(kept && { kept }) }),
      )
    } else if (event.type === 'tool_result') {
      const { toolCallId, ok: resultOk, output: content } = event
      rows.push(row({ role: 'tool', kind: 'tool_result', toolCallId, resultOk, content }))
    }
  }

  return {
    async ask(question: Partial<ChatMessage>, model: ModelConfig, given: Partial<AgentRunParams> = {}) {
      const events: AgentEvent[] = []
      // The question joins the rows before they are copied, so the run finds it as the last
      // message.
      rows.push(row({ role: 'user', ...question }))
      // The run gets a copy, because `hear` goes on changing the rows while it works.
      const params: AgentRunParams = {
        task: 'chat',
        sessionId,
        messages: structuredClone(rows),
        model,
        workspace,
        apiKey: 'a-key',
        baseUrl: server.as(model.provider),
        ...given,
      }
      await runAgent(params, {
        send(event) {
          events.push(event)
          hear(event)
        },
        // Allows whatever the run asks for, so no test waits for a person.
        getDecision: async (requestId) => ({ requestId, action: 'allow' }),
        isAborted: () => false,
        onFetchSignal: () => {},
      })
      await save({ id: sessionId, messages: rows })
      // Reading back what was saved is part of the test: a field that the store loses is lost to
      // the next run too.
      rows = (await load(sessionId))?.messages ?? []
      return events.find((event) => event.type === 'task_report')
    },
  }
}

/**
 * Requests that were accepted add nothing, so an empty list means that no request was refused.
 */
const refusals = () => server.requests.flatMap(({ refusal }) => refusal ?? [])

/**
 * A provider whose preset names no models is tested with a made-up one, so none is left out.
 */
const offered = PROVIDER_IDS.flatMap((provider) => {
  const { models } = PROVIDER_PRESETS[provider]
  return (models.length > 0 ? models : ['my-model']).map((model) => ({ provider, model }))
})

test.each(offered)('$provider carries a conversation with $model to its end', async (model) => {
  const { ask } = conversation()
  const completed = expect.objectContaining({ outcome: 'completed' })
  // Reasoning and temperature are set for this run only. The next one must cope with history that
  // was made under other settings.
  expect(await ask({ content: 'Is it lit?' }, { ...model, reasoning: 'high', temperature: 0.2 })).toEqual(
    completed,
  )
  // Another mode is another system prompt and other tools.
  expect(await ask({ content: 'And now?' }, model, { taskMode: 'review' })).toEqual(completed)
  expect(await ask({}, model, { task: 'compact' })).toEqual(completed)
  expect(refusals()).toEqual([])

  // The first request of the second run, after the first run's two.
  const second = JSON.stringify(server.requests[2]?.body)
  // Takes the seals on calls from the first run alone. Later ones could not be in the request that
  // opens the second run.
  const own = server.sealed.filter(({ call, number }) => call && number < 3)
  // Several seals may belong to one item, and then it is enough that one of them went back. A seal
  // without an item is matched by its own text.
  const isBack = ({ text, item }: Sealed) =>
    own.some((seal) => (item ? seal.item === item : seal.text === text) && second.includes(seal.text))
  // A preset whose `back` is `none` expects no seals in return, so there is nothing to look for.
  if (PROVIDER_PRESETS[model.provider].back !== 'none')
    expect(own.filter((seal) => !isBack(seal))).toEqual([])
})

test('one conversation goes from provider to provider, and none reads what another has sealed', async () => {
  const { ask } = conversation()
  // Gemini and Anthropic come twice, so each also meets its own older rows with those of others in
  // between.
  const models: ModelConfig[] = [
    { provider: 'gemini', model: 'gemini-3.8-flash' },
    { provider: 'deepseek', model: 'deepseek-flash' },
    { provider: 'anthropic', model: 'claude-sonnet-5.5' },
    { provider: 'mistral', model: 'mistral-large-4', reasoning: 'high' },
    { provider: 'openai', model: 'gpt-6.1-terra' },
    { provider: 'moonshot', model: 'kimi-k3' },
    { provider: 'gemini', model: 'gemini-3.8-flash' },
    { provider: 'anthropic', model: 'claude-sonnet-5.5' },
  ]
  for (const model of models)
    expect(await ask({ content: 'Is it lit?' }, model), model.provider).toMatchObject({
      outcome: 'completed',
    })
  expect(refusals()).toEqual([])
  // Looks through each whole body, so a foreign seal is found wherever it was put.
  for (const { provider, body } of server.requests) {
    const sent = JSON.stringify(body)
    expect(server.sealed.filter(({ by, text }) => by !== provider && sent.includes(text))).toEqual([])
  }
})

const PIXEL =
  'data:image/png;base64,iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg=='

test.each([
  ['gemini', 'gemini-3.8-flash', 0],
  ['mistral', 'mistral-large-4', 0],
  ['openai', 'gpt-6.1-terra', 0],
  ['anthropic', 'claude-sonnet-5.5', 0],
  // These read text only, and say so once.
  ['deepseek', 'deepseek-flash', 1],
  ['zai', 'glm-5.3', 1],
  ['openrouter', 'z-ai/glm-5.3', 1],
] as const)('a picture is no reason for %s not to answer', async (provider, model, times) => {
  const { ask } = conversation()
  const picture = { content: 'What is this?', images: [PIXEL] }
  expect(await ask(picture, { provider, model })).toMatchObject({ outcome: 'completed' })
  expect(await ask({ content: 'And now?' }, { provider, model })).toMatchObject({ outcome: 'completed' })
  // Counted over both runs. A 1 therefore means that the first refusal was overcome within its
  // run, and that the second run did not send the picture again, although it is still in the
  // history.
  expect(refusals()).toHaveLength(times)
})

test.each([
  ['gemini', 'gemini-3.8-flash'],
  ['mistral', 'mistral-large-4'],
  ['openai', 'gpt-6.1-terra'],
  ['anthropic', 'claude-sonnet-5.5'],
] as const)('%s sees a picture that a tool has read, and never reads it as text', async (provider, model) => {
  // 300,000 bytes make 400,000 characters in base64, far more than the growth allowed below.
  // Latin-1 keeps `\x89` a single byte, as the signature of a PNG needs.
  const picture = Buffer.alloc(300_000, '\x89PNG\r\npicture', 'latin1')
  writeFileSync(join(workspace, 'shot.png'), picture)
  // The usual script would ask for text files. The new server takes its place in `server`, so
  // `afterEach` closes that one.
  await server.close()
  server = await startModelServer([
    turn.tool('read_image', { path: 'shot.png' }),
    turn.text('A lamp.'),
    turn.text('A lamp.'),
  ])
  const { ask } = conversation()
  await ask({ content: 'What is this?' }, { provider, model })
  await ask({ content: 'And now?' }, { provider, model })
  // The first request was sent before the picture was read and serves as the measure. The second
  // carries the tool's result, the third opens the next run.
  const [before = '', ...later] = server.requests.map(({ body }) => JSON.stringify(body))
  expect(later).toHaveLength(2)
  for (const sent of later) {
    const around = sent.split(picture.toString('base64'))
    // Two pieces mean that the picture is in the request exactly once.
    expect(around).toHaveLength(2)
    // Without the picture, a request may grow by less than 10,000 characters. A second copy in
    // another form, such as the bytes as text, would go far beyond that.
    expect(around.join('').length - before.length).toBeLessThan(10_000)
  }
})

test('a local model without tools reads a file in words', async () => {
  await server.close()
  // The call stands in the answer's text, as a fenced block. The run has to find it there, carry
  // it out and send the result back in words.
  const call = '```varova-tool\n{"tool": "read_file", "args": {"path": "a.txt"}}\n```'
  server = await startModelServer([turn.text(call), turn.text('It is lit.')])
  const model: ModelConfig = { provider: 'ollama', model: 'llama3', reasoning: 'high' }
  expect(await conversation().ask({ content: 'Is it lit?' }, model)).toMatchObject({ outcome: 'completed' })
  // The last request is the one after the call, so the file's content in it shows that the tool
  // really ran.
  expect(JSON.stringify(server.requests.at(-1)?.body)).toContain('The lamp is lit.')
})
