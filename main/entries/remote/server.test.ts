/*
 * Runs the remote server on a free local port and talks to it over HTTP as a phone does. Each test
 * gets its own user data folder and a fake keystore that can be locked. The helpers build on each
 * other: change() switches the server and gives its status, pair() reads the QR picture in that
 * status, and by() turns the result into the headers that call() sends. restart() stands for a new
 * start of the program on the same folder.
 */
import { existsSync, readFileSync } from 'node:fs'
import { request } from 'node:http'
import { createServer } from 'node:net'
import { join } from 'node:path'
import jsQR from 'jsqr'
import { PNG } from 'pngjs'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { RemoteStatus } from '../../../shared/remote.ts'
import { DEFAULT_SETTINGS } from '../../../shared/settings/settings.ts'
import { type ModelServer, startModelServer, turn } from '../../../test/support/modelServer/index.ts'
import { tempFolder } from '../../../test/support/tempFolder.ts'
import { createHeadlessPlatform } from '../../platform/headless.ts'
import { setPlatform } from '../../platform/index.ts'
import { invalidateSettingsCache, saveSettings } from '../../services/settings/store.ts'
import { endRuns, liveRuns } from '../runs/liveRuns.ts'
import { startOutsideRun } from '../runs/start.ts'
import { forgetRemoteConfig } from './config.ts'
import { initRemoteServer, remoteHandlers, stopRemoteServer } from './server.ts'

let model: ModelServer | undefined
let userData: string
let port: number
/**
 * The fake keystore looks at this object on each call, so a test can lock it midway. beforeEach
 * unlocks it again.
 */
const keyring = { isLocked: false }

beforeEach(async () => {
  userData = tempFolder()
  vi.stubEnv('VAVEDI_TEST_USERDATA', userData)
  keyring.isLocked = false
  setPlatform({
    ...createHeadlessPlatform(),
    keystore: {
      available: () => !keyring.isLocked,
      backend: () => 'fake',
      load: async () => {},
      // Reversing undoes itself, so "abc" is kept as "cba" and comes back as "abc".
      encrypt: (text) => Buffer.from(text).reverse(),
      decrypt(bytes) {
        if (keyring.isLocked) throw new Error('locked')
        // Buffer.reverse works in place, so the bytes are copied first and the caller's own stay
        // as they were.
        return Buffer.from(bytes).reverse().toString()
      },
    },
  })
  port = await freePort()
})
// Runs end while their model server still answers, and the platform is put back last, so that
// switching off still meets the fake keystore.
afterEach(async () => {
  await endRuns()
  await change({ enabled: false })
  forgetRemoteConfig()
  await model?.close()
  setPlatform(createHeadlessPlatform())
})

/**
 * Port 0 lets the system choose. The promise resolves only once the probing server has closed, as
 * the port could not be opened again before that.
 */
const freePort = () =>
  new Promise<number>((resolve) => {
    const server = createServer().listen(0, () => {
      const address = server.address()
      server.close(() => resolve(typeof address === 'object' && address ? address.port : 0))
    })
  })

/**
 * The patch is unknown, as in the handler itself, so a test can hand in a wrong type such as
 * enabled: 'yes'.
 */
const change = (patch: unknown) => remoteHandlers.remoteSet?.(patch) as Promise<RemoteStatus>

/**
 * Drops the config and the settings held in memory between stop and start, so that the server has
 * to go by what was stored. Without that, the tests with a locked keystore would meet the old
 * values.
 */
async function restart(): Promise<void> {
  await stopRemoteServer()
  forgetRemoteConfig()
  invalidateSettingsCache()
  await initRemoteServer()
}

interface Phone {
  token: string
  deviceId: string
}

/**
 * Resolves when the answer ends, which for the event stream is when the server ends it. What is
 * not JSON, such as the page, gives an empty json, so json.error is undefined there.
 */
function call(method: string, path: string, body?: unknown, headers: Record<string, string> = {}) {
  return new Promise<{ status: number; text: string; json: Record<string, unknown> }>((resolve, reject) => {
    // With agent: false each call has a connection of its own, and none is left open to be used
    // again after a restart.
    const asked = request({ host: '127.0.0.1', port, method, path, headers, agent: false }, (response) => {
      let text = ''
      response.on('data', (chunk) => (text += chunk))
      response.on('end', () => {
        const isJson = response.headers['content-type']?.startsWith('application/json')
        resolve({ status: response.statusCode ?? 0, text, json: isJson ? JSON.parse(text) : {} })
      })
    })
    asked.on('error', reject)
    asked.end(body === undefined ? undefined : JSON.stringify(body))
  })
}

const by = ({ token, deviceId }: Phone) => ({ Authorization: `Bearer ${token}`, 'X-Vavedi-Device': deviceId })

/** Scans the picture, as a phone's camera does. */
async function pair({ qrDataUrl = '' }: RemoteStatus): Promise<Phone> {
  const { data, width, height } = PNG.sync.read(Buffer.from(qrDataUrl.split(',')[1] ?? '', 'base64'))
  const link = new URL(jsQR(new Uint8ClampedArray(data), width, height)?.data ?? '')
  // The code and the account stand in the part of the link after "#", as p and a. slice(1) drops
  // the "#" itself.
  const given = new URLSearchParams(link.hash.slice(1))
  const body = { code: given.get('p'), account: given.get('a'), name: 'Phone' }
  return (await call('POST', '/api/pair', body)).json as unknown as Phone
}

test('only a paired phone gets in, by an address of this machine', async () => {
  const status = await change({ enabled: true, port })
  expect(status).toMatchObject({ running: true, enabled: true, port })
  const phone = await pair(status)
  expect(phone).toMatchObject({ ok: true, token: expect.stringMatching(/^[\w-]{20}$/) })
  const token = { Authorization: `Bearer ${phone.token}` }
  // Method, path, headers, then the expected status and error. The refusals follow the order of
  // the checks in answer(): host, origin, token, route and device. The token alone is enough for
  // GET, while POST needs the device as well. An empty text is refused with status 200, as the
  // phone reads the error in the body.
  const cases: [string, string, Record<string, string>, number, string?][] = [
    ['GET', '/', {}, 200],
    ['GET', '/', { Host: `desktop.local:${port}` }, 403, 'FORBIDDEN_HOST'],
    ['POST', '/api/send', { Origin: 'http://evil.test' }, 403, 'FORBIDDEN_ORIGIN'],
    ['POST', '/api/send', { Origin: 'null' }, 403, 'FORBIDDEN_ORIGIN'],
    ['GET', '/api/state', {}, 401, 'BAD_PAIRING_TOKEN'],
    ['GET', '/api/state', token, 200],
    ['GET', `/api/state?t=${phone.token}`, {}, 200],
    ['GET', '/api/sessions', token, 200],
    ['GET', '/api/none', token, 404, 'not found'],
    ['GET', '//api/state', token, 404, 'not found'],
    ['POST', '/api/send', token, 403, 'MISSING_DEVICE_HEADER'],
    ['POST', '/api/send', { ...by(phone), Origin: `http://127.0.0.1:${port}` }, 200, 'text is required'],
    ['POST', '/api/abort', by(phone), 200],
  ]
  for (const [method, path, headers, expected, error] of cases) {
    const reply = await call(method, path, undefined, headers)
    // Method, path and headers stand on both sides so that a failure shows which case it was.
    expect([method, path, headers, reply.status, reply.json.error]).toEqual([
      method,
      path,
      headers,
      expected,
      error,
    ])
  }
  // 600 KiB is over the limit of 512 KiB. The connection is cut instead of answered, so the call
  // rejects.
  await expect(call('POST', '/api/send', 'x'.repeat(600 * 1024), by(phone))).rejects.toThrow()
})

test('a card is answered from the phone, once', async () => {
  const folder = tempFolder()
  model = await startModelServer([
    turn.tool('write_file', { path: 'a.txt', content: 'A' }),
    turn.text('Done.'),
  ])
  saveSettings({
    ...DEFAULT_SETTINGS,
    providers: { custom: { baseUrl: model.url } },
    model: { provider: 'custom', model: 'scripted-model' },
  })
  const phone = await pair(await change({ enabled: true, port }))
  const { run } = startOutsideRun('Write a', folder)
  // The card appears only when the model's first turn has asked for write_file, so the test waits
  // for it before it reads the state.
  await expect.poll(() => run.cards.length).toBe(1)
  const { pendingApproval } = (await call('GET', '/api/state', undefined, by(phone))).json
  const { requestId } = pendingApproval as { requestId: string }
  const approve = (body: object) => call('POST', '/api/approve', body, by(phone))
  // The decision is checked before the id: this body lacks both a valid decision and an id, and
  // the error names the decision.
  expect((await approve({ decision: 'maybe' })).json.error).toBe('decision must be once, always or deny')
  expect((await approve({ decision: 'once' })).json.error).toBe('requestId is required')
  expect((await approve({ decision: 'once', requestId })).json).toEqual({ ok: true, action: 'once' })
  expect(await approve({ decision: 'once', requestId })).toMatchObject({
    status: 409,
    json: { error: 'approval request is no longer pending' },
  })
  // The approval only lets the tool go on. The file is there for certain once the run has ended.
  await run.end
  expect(readFileSync(join(folder, 'a.txt'), 'utf8')).toBe('A')
})

test('the phone stops the agent, and a stream tells of it', async () => {
  // This turn never resolves, so the run stays at work until the phone stops it.
  model = await startModelServer([() => new Promise(() => {})])
  saveSettings({
    ...DEFAULT_SETTINGS,
    providers: { custom: { baseUrl: model.url } },
    model: { provider: 'custom', model: 'scripted-model' },
  })
  const phone = await pair(await change({ enabled: true, port }))
  // Not awaited here, as the stream ends only with the server, and waiting now would hang the
  // test.
  const following = call('GET', '/api/sse', undefined, by(phone))
  await call('POST', '/api/send', { text: 'Think' }, by(phone))
  const [run] = liveRuns()
  expect((await call('POST', '/api/abort', undefined, by(phone))).json).toEqual({ ok: true })
  await run?.end
  // Stopping the server ends its streams, which lets the call above resolve with all the text it
  // received.
  await stopRemoteServer()
  // A blank line ends each event of the stream, so the split gives one "data: …" string per event.
  const told = (await following).text.trim().split('\n\n')
  expect(told[0]).toBe('data: {"t":"hello"}')
  expect(told).toContainEqual(
    expect.stringMatching(/^data: {"t":"event","event":{"type":"aborted","at":\d+}}$/),
  )
  expect(told.at(-1)).toBe('data: {"t":"state"}')
})

test('a phone stays paired until the remote is switched off', async () => {
  const phone = await pair(await change({ enabled: true, port }))
  const visit = async () => (await call('GET', '/api/state', undefined, by(phone))).status
  await restart()
  expect(await visit()).toBe(200)
  // While the keystore is locked the stored token cannot be read, and the phone gets 401. The
  // change of host made in that state must not cost the phone its pairing: after unlocking, the
  // same token gives 200 again.
  keyring.isLocked = true
  await restart()
  expect(await visit()).toBe(401)
  await change({ host: '' })
  keyring.isLocked = false
  await restart()
  expect(await visit()).toBe(200)

  // Switching off has to end the pairing even when the stored token cannot be read. The old token
  // is therefore still refused with 401 after unlocking and switching on.
  keyring.isLocked = true
  await restart()
  await change({ enabled: false })
  keyring.isLocked = false
  await restart()
  const status = await change({ enabled: true })
  expect(await visit()).toBe(401)
  // Pairing once more gives the phone the same device id as before.
  expect(await pair(status)).toMatchObject({ deviceId: phone.deviceId })
})

test('the status says why no phone gets through; off stays off, however fast it is asked', async () => {
  // Only a real true switches the remote on, so the string 'yes' leaves it off.
  expect(await change({ enabled: 'yes' })).toMatchObject({ running: false, enabled: false, reachable: false })
  expect(await change({ host: '203.0.113.9' })).toMatchObject({ errorCode: 'LAN_HOST_NOT_FOUND' })
  // Holds the port, so that opening fails. The status then says enabled but not running, as the
  // wish is kept though the server is not up.
  const other = createServer()
  await new Promise<void>((resolve) => other.listen(port, '0.0.0.0', resolve))
  expect(await change({ enabled: true, port, host: '' })).toMatchObject({ running: false, enabled: true })
  await new Promise((resolve) => other.close(resolve))
  // Both changes are asked for at once but run one after the other: the first reports a running
  // server, and the second then closes it.
  const [on, off] = await Promise.all([change({ enabled: true }), change({ enabled: false })])
  expect([on.running, off.running]).toEqual([true, false])
  await expect(call('GET', '/')).rejects.toThrow('ECONNREFUSED')
  // No phone has paired in this test, so no list of devices may have been written.
  expect(existsSync(join(userData, 'registered-devices.json'))).toBe(false)
})
