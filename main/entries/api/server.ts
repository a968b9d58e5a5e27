import type { IncomingMessage, ServerResponse } from 'node:http'
import { setTimeout as sleep } from 'node:timers/promises'
import { takingTurns, withTimeout } from '../../../shared/base/async.ts'
import { messageOf } from '../../../shared/base/messageOf.ts'
import type { SERVERS } from '../../../shared/bridge/servers.ts'
import type { ApiServerStatus } from '../../../shared/remote.ts'
import type { Forwards } from '../../ipc/forwards.ts'
import { errorCode } from '../../services/files/errorCode.ts'
import { logLine } from '../../services/log/log.ts'
import { redactText } from '../../services/log/redact.ts'
import { type LocalServer, openServer } from '../../services/net/localServer.ts'
import { addressOf, bearerOf, HttpError, sameToken } from '../../services/net/request.ts'
import { endStreams, streamEvents } from './events.ts'
import {
  admitRequest,
  blockedFor,
  clientOf,
  isAllowedHost,
  isForeign,
  isLoopbackOrigin,
  newGate,
  noteFailedAuth,
} from './gate.ts'
import { type Reply, ROUTES } from './routes.ts'
import { type ApiSettings, apiCfg, persistCfg } from './settings.ts'

/* The control API: scripts on this machine drive the agent as its user does. */

const TAG = 'varova-api'

let listening: (LocalServer & { startedAt: number; asked: number }) | null = null
let lastError = ''
let requests = 0
const gate = newGate()

/** With the program's start. Whatever goes wrong here costs the rest nothing. */
export async function initApiServer(): Promise<void> {
  if (apiCfg().enabled) await apiServerConfigure({})
  else logLine('info', TAG, 'disabled')
}

export async function stopApiServer(): Promise<void> {
  const server = listening
  if (!server) return
  listening = null
  endStreams()
  logLine('info', TAG, 'stopped')
  await withTimeout(server.close(), 500, 'slow').catch(() => {})
}

export const apiServerHandlers: Forwards<Pick<typeof SERVERS, 'apiServerGet' | 'apiServerSet'>> = {
  apiServerGet() {
    keep({})
    return apiServerStatus()
  },
  apiServerSet: (patch) => inTurn(() => apiServerConfigure(patch)),
}

/** An "off" that comes while the server starts would find none to stop. */
const inTurn = takingTurns()

function apiServerStatus(): ApiServerStatus {
  const { enabled, port, token } = apiCfg()
  return {
    running: listening !== null,
    port,
    ...(enabled && token && { token }),
    tokenMasked: mask(token),
    baseUrl: `http://127.0.0.1:${port}`,
    ...(lastError && { error: lastError }),
    ...(listening && { startedAt: listening.startedAt }),
    requests,
  }
}

async function apiServerConfigure(patch: unknown): Promise<ApiServerStatus> {
  if (!keep(patch)) return apiServerStatus()
  lastError = ''
  const { enabled, port, token } = apiCfg()
  if (!enabled || listening?.asked !== port) await stopApiServer()
  if (enabled && !listening) await start(port, token)
  return apiServerStatus()
}

/** Whether the settings are what they should be now. The reason is in the status. */
function keep(patch: unknown): boolean {
  try {
    persistCfg(patch)
    return true
  } catch (error) {
    lastError = messageOf(error)
    logLine('warn', TAG, `config persist failed: ${lastError}`)
    return false
  }
}

async function start(port: number, token: string): Promise<void> {
  try {
    const server = await openServer((request, response) => void handle(request, response), {
      host: '127.0.0.1',
      port,
    })
    listening = { ...server, startedAt: Date.now(), asked: port }
    lastError = ''
    logLine('info', TAG, `listening on http://127.0.0.1:${port} (token ${mask(token)})`)
  } catch (error) {
    lastError = errorCode(error) === 'EADDRINUSE' ? 'port in use' : messageOf(error)
    logLine('warn', TAG, `server error: ${lastError}`)
  }
}

async function handle(request: IncomingMessage, response: ServerResponse): Promise<void> {
  const config = apiCfg()
  const headers = corsHeaders(request)
  const { path, query } = addressOf(request)
  const method = request.method ?? 'GET'
  function respond({ status = 200, body }: Reply, more: Record<string, string> = {}): void {
    if (response.headersSent || response.destroyed) {
      response.end()
      return
    }
    const text = JSON.stringify(body)
    const about = {
      'Content-Type': 'application/json; charset=utf-8',
      'Content-Length': Buffer.byteLength(text),
    }
    response.writeHead(status, { ...about, ...headers, ...more }).end(text)
    logLine('debug', TAG, `${method} ${path} → ${status}`)
  }

  try {
    if (!isAllowedHost(request, config.port)) return respond(refusal(403, 'forbidden host'))
    if (method === 'OPTIONS') return void response.writeHead(204, headers).end()
    if (isForeign(request)) return respond(refusal(403, 'forbidden origin'))

    requests += 1
    const client = clientOf(request)
    if (!admitRequest(gate, performance.now()))
      return respond(refusal(429, 'too many requests — retry in 60s'), { 'Retry-After': '60' })
    const blocked = blockedFor(gate, client, performance.now())
    if (blocked > 0)
      return respond(refusal(429, 'too many failed authentications'), { 'Retry-After': `${blocked}` })

    // A browser can't give an event stream a header.
    const isStream = method === 'GET' && path === '/events'
    const token = bearerOf(request) || (isStream ? (query.get('token') ?? '') : '')
    if (!sameToken(token, config.token)) {
      await delayGuess(client)
      return respond(refusal(401, 'unauthorized'))
    }
    if (isStream) return streamEvents(request, response, query.get('runId'), headers)
    respond(await answer(request, method, path))
  } catch (error) {
    const status = error instanceof HttpError ? error.status : 500
    const text = redacted(messageOf(error), config)
    logLine('warn', TAG, `${method} ${path} → ${status}: ${text}`)
    respond(refusal(status, text))
  }
}

async function answer(request: IncomingMessage, method: string, path: string): Promise<Reply> {
  for (const [wanted, pattern, route] of ROUTES) {
    const found = wanted === method && pattern.exec(path)
    if (!found) continue
    const uptimeSec = listening ? Math.floor((Date.now() - listening.startedAt) / 1000) : 0
    return route({ request, part: decodeURIComponent(found[1] ?? ''), server: { uptimeSec, requests } })
  }
  return refusal(404, 'not found')
}

async function delayGuess(client: string): Promise<void> {
  const { delayMs, failed, blocks } = noteFailedAuth(gate, client, performance.now())
  if (blocks) logLine('warn', TAG, `${failed} bad tokens from ${client} — blocking for 60s`)
  if (delayMs === 0) return
  logLine('warn', TAG, `${failed} failed auth attempts from ${client} — throttling ${delayMs}ms`)
  await sleep(delayMs)
}

const refusal = (status: number, error: string): Reply => ({ status, body: { ok: false, error } })

function corsHeaders({ headers: { origin = '' } }: IncomingMessage): Record<string, string> {
  return {
    'Access-Control-Allow-Methods': 'GET, POST, OPTIONS',
    'Access-Control-Allow-Headers': 'Authorization, Content-Type',
    'Access-Control-Max-Age': '600',
    Vary: 'Origin',
    ...(isLoopbackOrigin(origin) && { 'Access-Control-Allow-Origin': origin }),
  }
}

const mask = (token: string): string => (token ? `${token.slice(0, 4)}…` : '(none)')

const redacted = (text: string, { token }: ApiSettings): string =>
  redactText(token.length >= 4 ? text.replaceAll(token, `…${token.slice(-4)}`) : text).text
