import { createServer, type IncomingMessage, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { text } from 'node:stream/consumers'
import { setTimeout as sleep } from 'node:timers/promises'
import { PROVIDER_PRESETS, type ProviderId } from '../../../shared/models/providers.ts'
import { chatEvents } from './chat.ts'
import { messagesEvents } from './messages.ts'
import { refusalOf } from './refusals.ts'
import { type ModelRequest, modelRequest, type Protocol } from './request.ts'
import { responsesEvents } from './responses.ts'
import { bindingOf, newSeal, thinks } from './thinking.ts'
import {
  argumentChunks,
  chunksOf,
  type PlayedTurn,
  type Sealed,
  type Turn,
  turn,
  type WireEvents,
} from './turn.ts'

export type { ModelRequest, Said } from './request.ts'
export { type Sealed, type Turn, turn } from './turn.ts'

/** A turn, or what makes one of the request. It may take its time: the model then thinks. */
export type Script = Turn | ((request: ModelRequest) => Turn | Promise<Turn>)

export interface ModelServer {
  /** The base address of a server of the user's own, which speaks every protocol and takes every member. */
  url: string
  /** The base address of this provider, as strict and with the habits of the real one. */
  as(provider: ProviderId): string
  /** The model calls so far, the refused ones included. */
  requests: ModelRequest[]
  /** What was asked after a run, about its user and its folder. These calls are in no other list and take no turn. */
  lessons: ModelRequest[]
  /** What the providers have said and want to see again. */
  sealed: Sealed[]
  /** The headers of every request for the list of models. */
  listings: IncomingMessage['headers'][]
  /** More turns for the end of the list. */
  add(...turns: Script[]): void
  close(): Promise<void>
}

interface ServerOptions {
  models?: readonly (string | Record<string, unknown>)[]
  /** What the model has learned from a run, by the last line of the question. Nothing unless a test says otherwise. */
  learned?: (question: string) => string
}

/** The last lines of what the learners ask after every run. */
const LESSON =
  /^(?:Extract durable facts about HOW THIS USER works .*|Playbook update .*|Durable facts worth remembering):$/m

/**
 * A model on loopback that plays its turns one after the other, whichever protocol asks, and refuses the call when
 * there is none left. One function in place of the list answers every call. What no provider would take is refused,
 * and at the address of a provider also what that one refuses; neither uses up a turn.
 *
 *     const server = await startModelServer([turn.tool('read_file', { path: 'a.txt' }), turn.text('Done.')])
 *     const params = { model: { provider: 'mistral', model: 'mistral-large-4' }, baseUrl: server.as('mistral') }
 */
export async function startModelServer(
  script: readonly Script[] | ((request: ModelRequest) => Turn | Promise<Turn>),
  { models, learned = () => '{}' }: ServerOptions = {},
): Promise<ModelServer> {
  const turns = typeof script === 'function' ? [] : [...script]
  const requests: ModelRequest[] = []
  const lessons: ModelRequest[] = []
  const listings: ModelServer['listings'] = []
  const sealed: Sealed[] = []
  let calls = 0

  async function respond(request: IncomingMessage, response: ServerResponse) {
    const path = new URL(request.url ?? '/', 'http://localhost').pathname
    if (request.method === 'GET' && /\/(models|tags)$/.test(path)) {
      listings.push(request.headers)
      return json(response, 200, listing(path, models))
    }
    if (request.method !== 'POST' || !/\/(chat\/completions|messages|responses)$/.test(path))
      return json(response, 404, { error: { message: `No such address: ${request.method} ${path}` } })

    const asked = modelRequest(path, request.headers, await text(request))
    const question = asked.conversation.at(-1)?.text.split('\n').at(-1) ?? ''
    const isLesson = LESSON.test(question)
    ;(isLesson ? lessons : requests).push(asked)
    const refusal = refusalOf(asked, sealed)
    if (refusal) {
      asked.refusal = JSON.stringify(refusal.body)
      return json(response, refusal.status, refusal.body)
    }
    if (isLesson) return play(response, asked.protocol, playedTurn(asked, turn.text(learned(question))))
    const next = typeof script === 'function' ? script : turns.shift()
    const chosen = (typeof next === 'function' ? await next(asked) : next) ?? NOTHING_LEFT
    if (chosen.error) return json(response, chosen.error.status, chosen.error.body, chosen.error.headers)
    await play(response, asked.protocol, playedTurn(asked, chosen))
  }

  function playedTurn(asked: ModelRequest, chosen: Turn): PlayedTurn {
    const { provider, body } = asked
    const number = requests.length
    const thinking = chosen.thinking ?? (thinks(asked) ? `Let me see (${number}).` : null)
    const own = (chosen.calls ?? []).map((call) => ({ id: newCallId(provider, call.name, ++calls), ...call }))
    return {
      ...chosen,
      ...(thinking === null ? {} : { thinking }),
      number,
      provider,
      model: body.model,
      calls: own,
      usage: chosen.usage === undefined ? estimate(asked, chosen) : chosen.usage,
      seal(text = newSeal(sealed.length), more = {}) {
        const bound = provider === 'anthropic' ? { boundTo: bindingOf(body) } : {}
        sealed.push({ by: provider, model: body.model, number, text, call: own[0]?.id, ...bound, ...more })
        return text
      },
    }
  }

  const server = createServer((request, response) => {
    respond(request, response).catch((error) => json(response, 400, { error: { message: String(error) } }))
  })
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
  const url = `http://127.0.0.1:${(server.address() as AddressInfo).port}`
  return {
    url,
    as(provider) {
      const { baseUrl } = PROVIDER_PRESETS[provider]
      const path = baseUrl && new URL(baseUrl).pathname.replace(/\/$/, '')
      return `${url}/${provider}${path}`
    },
    requests,
    lessons,
    sealed,
    listings,
    add: (...more) => void turns.push(...more),
    close: () =>
      new Promise((resolve) => {
        server.close(() => resolve())
        server.closeAllConnections()
      }),
  }
}

const NOTHING_LEFT = turn.error(400, 'The script has no turn left for this request.')

function json(response: ServerResponse, status: number, body: unknown, headers = {}) {
  if (response.headersSent) return void response.destroy()
  response.writeHead(status, { 'content-type': 'application/json', ...headers }).end(JSON.stringify(body))
}

/** The ids of calls as providers write them. */
function newCallId(provider: ProviderId, name: string, number: number): string {
  if (provider === 'anthropic') return `toolu_${number}`
  if (provider === 'mistral') return `Call${String(number).padStart(5, '0')}`
  if (provider === 'moonshot') return `functions.${name}:${number}`
  return `call_${number}`
}

/** The list of models in the provider's own form. */
function listing(path: string, models: readonly (string | Record<string, unknown>)[] = ['scripted-model']) {
  const rows = models.map((model) => (typeof model === 'string' ? { id: model } : model))
  if (path.endsWith('/tags')) return { models: rows.map((row) => ({ name: row.id, ...row })) }
  if (path.startsWith('/gemini/')) return { data: rows.map((row) => ({ ...row, id: `models/${row.id}` })) }
  return { data: rows }
}

const EVENTS: Readonly<Record<Protocol, (played: PlayedTurn) => WireEvents>> = {
  chat: chatEvents,
  messages: messagesEvents,
  responses: responsesEvents,
}

async function play(response: ServerResponse, protocol: Protocol, played: PlayedTurn) {
  const { ending = 'whole', delayMs, pause, events } = played
  const { answer, completion } = EVENTS[protocol](played)
  const said = events ?? (ending === 'whole' ? [...answer, ...completion] : answer)
  const spoke = events ?? [...chunksOf(played.thinking), ...chunksOf(played.text), ...played.calls]
  if (ending === 'broken' && spoke.length === 0) return void response.destroy()

  response.writeHead(200, { 'content-type': 'text/event-stream' }).flushHeaders()
  for (const event of said) {
    if (delayMs) await sleep(delayMs)
    if (response.destroyed) return
    response.write(`data: ${typeof event === 'string' ? event : JSON.stringify(event)}\n\n`)
    await pause
  }
  if (ending === 'silent') return
  if (ending !== 'broken') return void response.end()
  // A lost connection also loses what the client has received but not yet read.
  await sleep(50)
  response.destroy()
}

/** About four characters a token, as everywhere. */
function estimate({ body }: ModelRequest, { thinking, text, calls = [] }: Turn) {
  const said = [...chunksOf(thinking), ...chunksOf(text), ...calls.flatMap(argumentChunks)].join('')
  return { input: Math.ceil(JSON.stringify(body).length / 4), output: Math.ceil(said.length / 4) }
}
