/*
 * Tests the local API server over real HTTP on the loopback address, with a scripted model server
 * behind it. `open` starts the model, saves settings that point to it, switches the API on and
 * keeps the token, which `call` then sends with each request. `port`, `token` and `model` are
 * shared by the helpers, so `open` has to run before the first `call`. The request gate and the
 * workspace check are also tested directly, without a server.
 */
import { mkdirSync, symlinkSync, writeFileSync } from 'node:fs'
import { request } from 'node:http'
import { createServer } from 'node:net'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { DEFAULT_SETTINGS } from '../../../shared/settings/settings.ts'
import {
  type ModelServer,
  type Script,
  startModelServer,
  turn,
} from '../../../test/support/modelServer/index.ts'
import { tempFolder } from '../../../test/support/tempFolder.ts'
import { saveSettings } from '../../services/settings/store.ts'
import { activeOutsideRun } from '../runs/start.ts'
import { admitRequest, blockedFor, newGate, noteFailedAuth } from './gate.ts'
import { apiServerHandlers, stopApiServer } from './server.ts'
import { jailedWorkspace } from './workspaceJail.ts'

let model: ModelServer | undefined
let port: number
let token: string

beforeEach(async () => {
  vi.stubEnv('VAVEDI_TEST_USERDATA', tempFolder())
  port = await freePort()
})
afterEach(async () => {
  // The API server goes first, while the model server it may still be talking to is there.
  await stopApiServer()
  await model?.close()
})

const freePort = () =>
  new Promise<number>((resolve) => {
    // Port 0 lets the system choose a free one. The number is handed out only after this server
    // has closed, so that the port can be taken again.
    const server = createServer().listen(0, '127.0.0.1', () => {
      const address = server.address()
      server.close(() => resolve(typeof address === 'object' && address ? address.port : 0))
    })
  })

async function open(...turns: Script[]) {
  model = await startModelServer(turns)
  // The settings must name the model server before a run starts, and its address is known only
  // once it is listening.
  saveSettings({
    ...DEFAULT_SETTINGS,
    providers: { custom: { baseUrl: model.url } },
    model: { provider: 'custom', model: 'scripted-model' },
  })
  const status = await apiServerHandlers.apiServerSet?.({ enabled: true, port })
  token = status?.token ?? ''
  return status
}

/** As `curl` would, with any headers. */
function call(method: string, path: string, body?: unknown, headers: Record<string, string> = {}) {
  return new Promise<{ status: number; text: string; headers: object }>((resolve, reject) => {
    // Headers given by a test come last and win, so an empty `Authorization` replaces the token.
    const all = { Authorization: `Bearer ${token}`, ...headers }
    const asked = request({ host: '127.0.0.1', port, method, path, headers: all }, (response) => {
      let text = ''
      response.on('data', (chunk) => (text += chunk))
      response.on('end', () => resolve({ status: response.statusCode ?? 0, text, headers: response.headers }))
    })
    asked.on('error', reject)
    // Text is sent as it stands, which lets a test send broken JSON. Without a body nothing is
    // sent.
    asked.end(typeof body === 'string' ? body : JSON.stringify(body))
  })
}

test('who asks must be on this machine, no page of another site, and know the token', async () => {
  expect(await open()).toMatchObject({ running: true, baseUrl: `http://127.0.0.1:${port}`, requests: 0 })
  expect(token).toHaveLength(32)
  // Each row ends with the status expected. The host must carry the port, but capitals and a
  // trailing space are forgiven. A foreign `Origin` stops a POST and not a GET. The token may
  // stand in the address for `/events`, but not for `/health`, and `OPTIONS` is answered without
  // one.
  const cases: [string, string, Record<string, string>, number][] = [
    ['GET', '/health', {}, 200],
    ['GET', '/health', { Host: `LOCALHOST:${port} ` }, 200],
    ['GET', '/health', { Host: `evil.test:${port}` }, 403],
    ['GET', '/health', { Host: 'localhost' }, 403],
    ['GET', '/health', { 'Sec-Fetch-Site': 'cross-site' }, 403],
    ['GET', '/health', { Origin: 'http://evil.test' }, 200],
    ['POST', '/sessions', { Origin: 'http://evil.test' }, 403],
    ['POST', '/sessions', { Origin: 'http://localhost:5000' }, 200],
    ['OPTIONS', '/run', { Authorization: '' }, 204],
    ['GET', `/health?token=${token}`, { Authorization: '' }, 401],
    ['GET', '/health', { Authorization: `Basic ${token}` }, 401],
    ['GET', `/events?token=${token}`, { Authorization: '' }, 200],
    ['GET', '//health', {}, 404],
  ]
  // The request is compared along with its status, so that a failure shows which row it was.
  for (const [method, path, headers, status] of cases)
    expect([method, path, headers, (await call(method, path, undefined, headers)).status]).toEqual([
      method,
      path,
      headers,
      status,
    ])
})

test('a gate counts by the minute: 119 requests pass, and ten wrong tokens shut their sender out', () => {
  const gate = newGate()
  // The 130 requests come one millisecond apart, at 0 to 129, and 119 are let through. At 60,200
  // they are all more than a minute old, so the next one passes.
  const passed = Array.from({ length: 130 }, (_, at) => admitRequest(gate, at)).filter(Boolean)
  expect([passed.length, admitRequest(gate, 60_200)]).toEqual([119, true])
  // Ten failures at the same moment: the first nine bring no delay, the tenth 750 ms.
  const delays = Array.from({ length: 10 }, () => noteFailedAuth(gate, 'one', 0).delayMs)
  expect(delays).toEqual([0, 0, 0, 0, 0, 0, 0, 0, 0, 750])
  // The answer is in whole seconds, rounded up: at 59,500 half a second is left, which gives 1. At
  // 60,000 the block is over.
  expect([0, 59_500, 60_000].map((now) => blockedFor(gate, 'one', now))).toEqual([60, 1, 0])
  // Failures count against their own sender; another one isn't held up.
  expect(blockedFor(gate, 'two', 0)).toBe(0)
})

test('a run is started once, can be followed to its end, and is not told twice', async () => {
  let goOn = () => {}
  const pause = new Promise<void>((resolve) => {
    goOn = resolve
  })
  // The model's answer is held back until `goOn`, so the first run is still active when the second
  // request comes in.
  await open(() => pause.then(() => turn.text('Hi.')))
  const both = await Promise.all([
    call('POST', '/run', { prompt: 'Say hi' }),
    call('POST', '/run', { prompt: 'x' }),
  ])
  // Either request may win, so the statuses are sorted and the run's id is taken from the one that
  // got 200.
  expect(both.map(({ status }) => status).sort()).toEqual([200, 409])
  const { runId } = JSON.parse(both.find(({ status }) => status === 200)?.text ?? '')
  // Not awaited yet: the stream ends with the run, and the run can't end before `goOn`.
  const following = call('GET', `/events?runId=${runId}`)
  goOn()
  const { text } = await following
  expect(text).toMatch(/^retry: 3000\n\nevent: sys_notice\n/)
  expect(text).toContain('event: text_delta\ndata: {"type":"text_delta","text":"Hi."}\n\n')
  // The last event carries the run's id, which a client sends back as `Last-Event-ID` when it
  // reconnects.
  expect(text.endsWith(`id: ${runId}\nevent: done\ndata: {"ok":true,"runId":"${runId}"}\n\n`)).toBe(true)
  // A client that has seen the end gets 204, which tells an event source to stop reconnecting.
  expect((await call('GET', `/events?runId=${runId}`, '', { 'Last-Event-ID': runId })).status).toBe(204)
  // Aborting a finished run is no error; the reply says that it was already done.
  expect(JSON.parse((await call('POST', '/abort', { runId })).text)).toMatchObject({
    aborted: false,
    done: true,
  })
  // Lets the run finish before the servers under it are stopped.
  await activeOutsideRun()?.run.end
})

test('what a route cannot take is refused with the reason, and no token is in it', async () => {
  await open()
  // An encoded space counts as an empty session id, while a lone `%` can't be decoded and gives
  // 500. One workspace path contains the token itself, so a reply that repeated the path would
  // give it away.
  const cases: [string, string, unknown, number, string][] = [
    ['POST', '/run', '{', 400, 'invalid JSON body'],
    ['POST', '/run', [], 400, 'prompt is required'],
    ['POST', '/run', { prompt: 'x', workspace: 1 }, 400, 'workspace must be a string'],
    ['POST', '/run', { prompt: 'x', workspace: `/${token}` }, 400, 'outside the allowed roots'],
    ['POST', '/channel/%20', { text: 'x' }, 400, 'sessionId is required'],
    ['POST', '/channel/%', { text: 'x' }, 500, 'URI malformed'],
    ['GET', '/sessions/none/export', undefined, 404, 'SESSION_NOT_FOUND'],
    ['POST', '/abort', undefined, 404, 'no active run'],
    ['POST', '/ai', {}, 400, 'prompt is required'],
  ]
  for (const [method, path, body, status, reason] of cases) {
    const reply = await call(method, path, body)
    // The path is compared too, so that a failure names its row.
    expect([path, reply.status, reply.text]).toEqual([path, status, expect.stringContaining(reason)])
    expect(reply.text).not.toContain(token)
  }
})

test('a run may name a folder that the user has opened, and no way out of it', async () => {
  const root = tempFolder()
  const outside = tempFolder()
  mkdirSync(join(root, 'in'))
  writeFileSync(join(root, 'file'), '')
  // The link lies inside the allowed folder, but its target doesn't.
  symlinkSync(outside, join(root, 'out'))
  // A refusal is turned into its message, so paths and refusals can be compared in the same way.
  const jail = (path: string) =>
    jailedWorkspace(path, { recentPaths: [root] }).catch((error: Error) => error.message)
  // Spaces around the path are dropped, and so is the slash at its end.
  expect(await jail(` ${root}/in `)).toBe(join(root, 'in'))
  // Two steps up from `in` lead to the parent of the root.
  expect(await jail(`${root}/in/../..`)).toBe('workspace is outside the allowed roots (path traversal)')
  expect(await jail('//srv/x')).toBe('UNC paths are not allowed')
  expect(await jail('file:///etc')).toBe('workspace is outside the allowed roots')
  // On Windows this form is relative to the current folder of drive C, so it isn't an absolute
  // path.
  expect(await jail('C:temp')).toBe('workspace is outside the allowed roots')
  expect(await jail(join(root, 'file'))).toBe('workspace must be a directory')
  // What counts is where the link leads, not where it lies.
  expect(await jail(join(root, 'out'))).toBe('workspace symlink escapes the allowed roots')
  // A missing folder is reported with the error of the file system.
  expect(await jail(join(root, 'none'))).toContain('ENOENT')
})

test('a taken port is told, a weak token changes nothing, and the next port works', async () => {
  // Takes the port before `open` asks for it. The failure to start comes back in the status and
  // isn't thrown.
  const other = createServer().listen(port, '127.0.0.1')
  expect(await open()).toMatchObject({ running: false, error: 'port in use' })
  other.close()
  const before = token
  const next = await freePort()
  // `enabled` isn't repeated, yet the server starts: the earlier wish holds although its port was
  // taken. The short token is turned down, while the port from the same call is used.
  const status = await apiServerHandlers.apiServerSet?.({ port: next, token: 'short' })
  expect(status).toMatchObject({ running: true, port: next, token: before })
  expect(await apiServerHandlers.apiServerSet?.({ enabled: false })).toMatchObject({ running: false })
})
