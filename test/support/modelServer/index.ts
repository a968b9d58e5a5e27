import { createServer, type IncomingMessage, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { text } from 'node:stream/consumers'
import { setTimeout as sleep } from 'node:timers/promises'
import { chatEvents } from './chat.ts'
import { messagesEvents } from './messages.ts'
import { type ModelRequest, modelRequest } from './request.ts'
import { argumentChunks, chunksOf, type PlayedTurn, type Turn, turn } from './turn.ts'

export type { ModelRequest, Said } from './request.ts'
export { type Turn, turn } from './turn.ts'

/** A turn, or what makes one of the request. It may take its time: the model then thinks. */
export type Script = Turn | ((request: ModelRequest) => Turn | Promise<Turn>)

export interface ModelServer {
  /** The base address for a provider of either protocol. */
  url: string
  /** The model calls so far, the refused ones included. */
  requests: ModelRequest[]
  /** The headers of every request for the list of models. */
  listings: IncomingMessage['headers'][]
  /** More turns for the end of the list. */
  add(...turns: Script[]): void
  close(): Promise<void>
}

/**
 * A model on loopback that plays its turns one after the other, whichever of the two protocols asks, and refuses
 * the call when there is none left. One function in place of the list answers every call.
 *
 *     const server = await startModelServer([turn.tool('read_file', { path: 'a.txt' }), turn.text('Done.')])
 */
export async function startModelServer(
  script: readonly Script[] | ((request: ModelRequest) => Turn | Promise<Turn>),
  { models = ['scripted-model'] }: { models?: readonly (string | Record<string, unknown>)[] } = {},
): Promise<ModelServer> {
  const turns = typeof script === 'function' ? [] : [...script]
  const requests: ModelRequest[] = []
  const listings: ModelServer['listings'] = []
  let calls = 0

  async function respond(request: IncomingMessage, response: ServerResponse) {
    const path = new URL(request.url ?? '/', 'http://localhost').pathname
    if (request.method === 'GET' && /\/(models|tags)$/.test(path)) {
      listings.push(request.headers)
      const rows = models.map((model) => (typeof model === 'string' ? { id: model } : model))
      return json(response, 200, { data: rows })
    }
    if (request.method !== 'POST' || !/\/(chat\/completions|messages)$/.test(path))
      return json(response, 404, { error: { message: `No such address: ${request.method} ${path}` } })

    const asked = modelRequest(path, request.headers, await text(request))
    requests.push(asked)
    const next = typeof script === 'function' ? script : turns.shift()
    const chosen = (typeof next === 'function' ? await next(asked) : next) ?? NOTHING_LEFT
    if (chosen.error) return json(response, chosen.error.status, chosen.error.body, chosen.error.headers)
    await play(response, asked, {
      ...chosen,
      model: asked.body.model,
      calls: (chosen.calls ?? []).map((call) => ({ id: `call_${++calls}`, ...call })),
      usage: chosen.usage === undefined ? estimate(asked, chosen) : chosen.usage,
    })
  }

  const server = createServer((request, response) => {
    respond(request, response).catch((error) => json(response, 400, { error: { message: String(error) } }))
  })
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
  return {
    url: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
    requests,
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

async function play(response: ServerResponse, { protocol }: ModelRequest, played: PlayedTurn) {
  const { ending = 'whole', delayMs, pause, events } = played
  const { answer, completion } = protocol === 'messages' ? messagesEvents(played) : chatEvents(played)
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
