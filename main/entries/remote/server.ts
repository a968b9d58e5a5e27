/*
 * Opens and closes the HTTP server for phones as the remote config asks, and answers its requests.
 * Start, stop and remoteSet go through inTurn, as they share listening, lastError and stopMirror.
 * followConfig compares the config with what is open and changes only what differs. A request runs
 * from handle to answer, which gives a Reply that respond writes as JSON, or null when the page or
 * the event stream has taken over the response.
 */
import type { IncomingMessage, ServerResponse } from 'node:http'
import { takingTurns, withTimeout } from '../../../shared/base/async.ts'
import { messageOf } from '../../../shared/base/messageOf.ts'
import { parseRecord } from '../../../shared/base/parseRecord.ts'
import type { SERVERS } from '../../../shared/bridge/servers.ts'
import type { RemoteStatus } from '../../../shared/remote.ts'
import type { Forwards } from '../../ipc/forwards.ts'
import { errorCode } from '../../services/files/errorCode.ts'
import { logLine } from '../../services/log/log.ts'
import { redactText } from '../../services/log/redact.ts'
import { type LocalServer, openServer } from '../../services/net/localServer.ts'
import { addressOf, bearerOf, readBody, sameToken } from '../../services/net/request.ts'
import { getSettings } from '../../services/settings/store.ts'
import { changeRemoteConfig, remoteConfig } from './config.ts'
import { senderFailureReason } from './devices.ts'
import { type RemoteErrorCode, remoteErrorText } from './errorTexts.ts'
import { isAllowedHost, isForeign } from './gate.ts'
import { forgetProbe } from './lan.ts'
import { startMirror } from './mirror.ts'
import { redeemPairing } from './pairing.ts'
import { phonePage } from './phone/page.ts'
import { type Reply, ROUTES } from './routes.ts'
import { lanChoice, maskToken, remoteStatus } from './status.ts'
import { endStreams, streamTo } from './stream.ts'

/* The phone remote: a phone in the same network follows the agent, gives it tasks and answers its cards. */

const TAG = 'vavedi-remote'
const BODY_LIMIT = 512 * 1024

/**
 * asked is the port from the config that this server was opened for. null means that no server is
 * open, and status() reports it as not running.
 */
let listening: (LocalServer & { asked: number }) | null = null
let lastError = ''
let stopMirror: (() => void) | null = null

/** With the program's start. Nothing is read or written for those who have never switched it on. */
export async function initRemoteServer(): Promise<void> {
  if (getSettings().remote?.enabled === true) await inTurn(followConfig)
  else logLine('info', TAG, 'disabled')
}

/**
 * Leaves the config and the mirror as they are, so initRemoteServer can open the server again.
 */
export const stopRemoteServer = (): Promise<void> => inTurn(close)

export const remoteHandlers: Forwards<Pick<typeof SERVERS, 'remoteGet' | 'remoteSet'>> = {
  remoteGet: status,
  // Only changes wait for their turn. remoteGet answers at once and can show a state in the middle
  // of a change.
  remoteSet: (patch) => inTurn(() => configure(patch)),
}

function status(): Promise<RemoteStatus> {
  return remoteStatus({ running: listening !== null, lastError })
}

async function configure(patch: unknown): Promise<RemoteStatus> {
  try {
    changeRemoteConfig(patch)
  } catch (error) {
    // A config that cannot be changed leaves the server as it was. The caller gets a status with
    // the reason, not a rejection.
    lastError = `settings persist failed: ${messageOf(error)}`
    logLine('warn', TAG, lastError)
    return status()
  }
  // Cleared before followConfig, because open() may set it again. Cleared afterwards, a port in
  // use would go unreported.
  lastError = ''
  forgetProbe()
  await followConfig()
  return status()
}

/** One change after another: a server that is still being opened must not outlive the switch that ends it. */
const inTurn = takingTurns()

async function followConfig(): Promise<void> {
  const { enabled, port } = remoteConfig()
  // A change from port 5000 to 6000 closes the old server first, while the same port keeps the
  // server and its streams. With nothing open, asked is undefined, and close() returns at once.
  if (!enabled || listening?.asked !== port) await close()
  if (enabled) {
    // The mirror outlives a change of port and runs even when the port cannot be opened. ??= keeps
    // a second one from being started beside it.
    stopMirror ??= startMirror()
    if (!listening) await open(port)
  } else {
    stopMirror?.()
    stopMirror = null
  }
}

/**
 * A port that cannot be opened leaves listening at null and the reason in lastError, so the next
 * change tries again.
 */
async function open(port: number): Promise<void> {
  try {
    const server = await openServer((request, response) => void handle(request, response), {
      host: '0.0.0.0',
      port,
    })
    listening = { ...server, asked: port }
    lastError = ''
    const { token, host } = remoteConfig()
    const address = lanChoice(host).address || 'NONE (no phone-reachable LAN IP)'
    logLine('info', TAG, `listening on 0.0.0.0:${port} → QR host ${address} (token ${maskToken(token)})`)
  } catch (error) {
    lastError =
      errorCode(error) === 'EADDRINUSE' ? 'port in use — pick another in Settings' : messageOf(error)
    logLine('warn', TAG, `server error: ${lastError}`)
  }
}

async function close(): Promise<void> {
  const server = listening
  if (!server) return
  // Set before the wait, so status() already says that nothing is running. The streams are ended
  // because an open one would hold up server.close(). After 400 ms the wait is given up, and its
  // failure is dropped so that the next change can go on.
  listening = null
  forgetProbe()
  endStreams()
  await withTimeout(server.close(), 400, 'slow').catch(() => {})
}

/**
 * The caller does not wait for this promise, so errors must end here. The log and the phone get
 * the same redacted text.
 */
async function handle(request: IncomingMessage, response: ServerResponse): Promise<void> {
  try {
    const reply = await answer(request, response)
    if (reply) respond(response, reply)
  } catch (error) {
    const { text } = redactText(messageOf(error))
    logLine('warn', TAG, `${request.method} ${addressOf(request).path} failed: ${text}`)
    respond(response, { status: 500, body: { ok: false, error: text } })
  }
}

/** The order of the checks is what a phone relies on. Gives nothing when the answer is under way already. */
async function answer(request: IncomingMessage, response: ServerResponse): Promise<Reply | null> {
  const config = remoteConfig()
  const { path, query } = addressOf(request)
  const { headers, method = 'GET' } = request
  const route = `${method} ${path}`

  if (!isAllowedHost(headers.host, config)) return refusal('FORBIDDEN_HOST')
  if (isForeign(request, config)) return refusal('FORBIDDEN_ORIGIN')
  if (route === 'GET /' || route === 'GET /index.html') return sendPage(response)
  if (route === 'POST /api/pair') return pair(await bodyOf(request))

  // A bearer token goes before the one in the query. Since this comes before the lookup in ROUTES,
  // an unknown path without the token gives 401, not 404.
  if (!sameToken(bearerOf(request) || (query.get('t') ?? ''), config.token))
    return refusal('BAD_PAIRING_TOKEN')
  // Reading takes only the token. Other methods must also name a device, in the header or as d in
  // the query.
  if (method !== 'GET') {
    const device = headers['x-vavedi-device'] ?? query.get('d')
    // A full disk must not keep anybody from stopping the agent.
    const visit = { now: Date.now(), mustBeNoted: path !== '/api/abort' }
    const reason = senderFailureReason(device, headers['x-vavedi-account'], visit)
    if (reason) return refusal(reason)
  }
  if (route === 'GET /api/sse') {
    streamTo(response)
    return null
  }
  const ask = ROUTES.get(route)
  if (!ask) return { status: 404, body: { ok: false, error: 'not found' } }
  return ask(method === 'GET' ? {} : await bodyOf(request))
}

function pair(body: Readonly<Record<string, unknown>>): Reply {
  // What is not a string counts as missing: a code of 7 becomes '', and a name of 7 is left out of
  // the request altogether.
  const text = (member: string) => (typeof body[member] === 'string' ? body[member] : undefined)
  const [name, platform] = [text('name'), text('platform')]
  const result = redeemPairing(
    {
      code: text('code') ?? '',
      account: text('account') ?? '',
      ...(name !== undefined && { name }),
      ...(platform !== undefined && { platform }),
    },
    Date.now(),
  )
  if ('error' in result) return refusal(result.error)
  // The token is the one in the config, the same for each phone that pairs. The device id tells
  // them apart.
  return { body: { ok: true, token: remoteConfig().token, deviceId: result.deviceId } }
}

function sendPage(response: ServerResponse): null {
  const { html, policy } = phonePage()
  response
    .writeHead(200, {
      'content-type': 'text/html; charset=utf-8',
      'cache-control': 'max-age=60',
      'referrer-policy': 'no-referrer',
      'content-security-policy': policy,
    })
    .end(html)
  // Tells handle that the response is already written.
  return null
}

function respond(response: ServerResponse, { status = 200, body }: Reply): void {
  // Once a stream or the page has sent its headers, a second writeHead would throw. An error that
  // comes so late can only end the response.
  if (response.headersSent || response.destroyed) {
    response.end()
    return
  }
  response
    .writeHead(status, { 'content-type': 'application/json; charset=utf-8', 'cache-control': 'no-store' })
    .end(JSON.stringify(body))
}

/** Everything else is refused with 403. */
const STATUS: { [Code in RemoteErrorCode]?: number } = {
  INVALID_PAIRING_CODE: 400,
  PAIRING_CODE_MALFORMED: 400,
  DEVICE_REGISTRATION_FAILED: 500,
  BAD_PAIRING_TOKEN: 401,
}

const refusal = (error: RemoteErrorCode): Reply => ({
  status: STATUS[error] ?? 403,
  body: { ok: false, error, hint: remoteErrorText(error) },
})

/** What is no object has no members. Of a body that is too large nothing is read, and its sender is cut off. */
const bodyOf = async (request: IncomingMessage): Promise<Readonly<Record<string, unknown>>> =>
  parseRecord((await readBody(request, BODY_LIMIT)) ?? '') ?? {}
