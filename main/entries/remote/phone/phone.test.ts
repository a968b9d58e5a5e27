/*
 * Drives the phone's page in a real browser against a small local server that plays the desktop. A
 * test sets what the server answers through shared variables, and the page picks up a new state at
 * its next read. Requests other than state reads are recorded, so that a test can check what the
 * page asked for. One browser page serves all the tests, while the server and the variables are
 * set anew before each.
 */
import { afterAll, afterEach, beforeAll, beforeEach, expect, test } from 'vitest'
import { openPage, type TestPage } from '../../../../test/support/browser/index.ts'
import { type LocalServer, openServer } from '../../../services/net/localServer.ts'
import { readBody } from '../../../services/net/request.ts'
import { phonePage } from './page.ts'
import type { PhoneRow, PhoneState } from './wire.ts'

/**
 * Tests spread this into new objects and never change it, because every test starts from the same
 * one.
 */
const IDLE: PhoneState = {
  ok: true,
  app: 'VAVEDI Remote',
  version: '1',
  workspace: '/home/me/shop',
  sessionTitle: '',
  running: false,
  pendingApproval: null,
  todos: [],
  usage: { inputTokens: 0, outputTokens: 0, costUsd: 0 },
  messages: [],
  model: '',
}
const card = (requestId: string, preview = 'npm test') => ({
  requestId,
  title: 'Run command',
  titleArabic: 'تشغيل أمر',
  kind: 'command',
  preview,
})
const said = (text: string, more: Partial<PhoneRow> = {}): PhoneRow => ({
  role: 'assistant',
  kind: '',
  text,
  at: 1,
  ...more,
})

/** What the desktop answers by now, and what it was asked. */
let state: PhoneState
/**
 * By path. A path without an entry is answered with a plain ok.
 */
let replies: Record<string, object>
let asked: { path: string; body: unknown; token: string | undefined }[]
let server: LocalServer
let page: TestPage & { end(): Promise<void> }

beforeAll(async () => {
  page = await openPage()
  const size = { width: 390, height: 844, deviceScaleFactor: 2, mobile: true }
  await page.session.send('Emulation.setDeviceMetricsOverride', size)
  await page.session.send('Emulation.setTouchEmulationEnabled', { enabled: true })
})
afterAll(() => page.end())

beforeEach(async () => {
  state = IDLE
  asked = []
  replies = { '/api/pair': { ok: true, token: 'T', deviceId: 'D' } }
  await serve(0)
})
// Closes whichever server is current, also one that a test has started again.
afterEach(() => server.close())

/**
 * With port 0 the system picks a free port. A given port brings the desktop back under the same
 * origin, where the open page still looks for it.
 */
async function serve(port: number): Promise<void> {
  server = await openServer(
    async (request, response) => {
      const { url: path = '', headers } = request
      if (path === '/') {
        const { html, policy } = phonePage()
        // The real policy goes along, so the browser runs the script only when its hash matches.
        response.writeHead(200, { 'content-type': 'text/html', 'content-security-policy': policy }).end(html)
        return
      }
      const text = await readBody(request, 9999)
      // State reads repeat every two seconds or so and would make the count of requests depend on
      // timing. A request without a body is noted as an empty text.
      if (path !== '/api/state')
        asked.push({ path, body: text && JSON.parse(text), token: headers.authorization })
      response.end(JSON.stringify(path === '/api/state' ? state : (replies[path] ?? { ok: true })))
    },
    { host: '127.0.0.1', port },
  )
}

/**
 * The expiry of 5 is long past, but the page only passes it on, and this server does not check it.
 */
const LINK = '#p=abcdefghijklmnopqrstuvwx&e=5&a=me&v=1'

/** Each server has a port of its own, and with it a phone that knows nothing yet. */
async function open(language = 'en', hash = LINK): Promise<void> {
  // The page gives its user agent as its name when it pairs, hence the "Phone" in the expected
  // body.
  await page.session.send('Emulation.setUserAgentOverride', { userAgent: 'Phone', acceptLanguage: language })
  await page.open(`http://127.0.0.1:${server.port}/${hash}`)
}

/** The buttons become clear while nobody can have read the card yet. */
const canBeRead = () => page.until(`document.querySelector('#card div').getAnimations().length === 0`)

const shows = (text: string) => page.until(`document.body.innerText.includes(${JSON.stringify(text)})`)

test('the code of a link is used once, and then the phone follows, writes, answers and stops', async () => {
  await open()
  await shows('Idle — send a task from your phone.')
  expect(await page.evaluate('location.hash')).toBe('')
  // By now the code is gone from the address and the token lies in localStorage, so loading again
  // must not pair a second time.
  await page.evaluate('location.reload()')
  await shows('Idle')
  const pairing = { code: 'abcdefghijklmnopqrstuvwx', expiresAt: 5, account: 'me', name: 'Phone' }
  expect(asked).toMatchObject([{ path: '/api/pair', body: pairing, token: undefined }])

  asked = []
  await page.click('#text')
  await page.type('Fix it')
  await page.press('Enter')
  await page.until('document.querySelector("#text").value === ""')
  const messages = [said('[thinking] Hm'), said('<b>On it</b>')]
  state = { ...IDLE, running: true, sessionTitle: 'Fix it', messages, pendingApproval: card('one') }
  await shows('Run command — command')
  // The thinking mark is cut off, and the tags stand there as text because nothing from the
  // desktop is read as markup.
  expect(await page.evaluate('document.querySelector("#rows").innerText')).toBe('Hm\n<b>On it</b>')
  await canBeRead()
  await page.click('#card .is-main')
  await expect.poll(() => asked.length).toBe(2)
  state = { ...state, pendingApproval: null }
  await page.until('document.querySelector("#card").hidden')
  await page.click('#stop')
  await expect.poll(() => asked.length).toBe(3)
  expect(asked.map(({ path, body }) => [path, body])).toEqual([
    ['/api/send', { text: 'Fix it' }],
    ['/api/approve', { requestId: 'one', decision: 'once' }],
    ['/api/abort', ''],
  ])
  expect(new Set(asked.map(({ token }) => token))).toEqual(new Set(['Bearer T']))
})

test('a finger that went down on another card, or on one just shown, approves nothing', async () => {
  state = { ...IDLE, running: true, pendingApproval: card('one', 'ls') }
  await open()
  await shows('ls')
  // Measured once for both cards: their previews are equally short, so the button stays in its
  // place.
  const at = await page.evaluate<{ x: number; y: number }>(`(() => {
    const { x, y, width, height } = document.querySelector('#card .is-main').getBoundingClientRect()
    return { x: x + width / 2, y: y + height / 2 }
  })()`)
  const finger = (type: 'touchStart' | 'touchEnd') =>
    page.session.send('Input.dispatchTouchEvent', { type, touchPoints: type === 'touchStart' ? [at] : [] })
  // This tap follows the card at once, inside the 700 ms in which an answer is ignored.
  await finger('touchStart')
  await finger('touchEnd')
  await canBeRead()
  // This press is late enough for card one, but the finger goes up when card two is on show.
  await finger('touchStart')
  state = { ...state, pendingApproval: card('two', 'rm') }
  await shows('rm')
  await finger('touchEnd')
  await canBeRead()
  expect(asked.filter(({ path }) => path === '/api/approve')).toEqual([])
  // A whole tap on card two does count, which shows that the taps before it were refused and had
  // not missed the button.
  await finger('touchStart')
  await finger('touchEnd')
  await expect.poll(() => asked.at(-1)?.body).toEqual({ requestId: 'two', decision: 'once' })
})

test('what could not be sent stays in the field, and the rows return with the desktop', async () => {
  state = { ...IDLE, messages: [said('Done.')] }
  await open()
  await shows('Done.')
  replies['/api/send'] = { ok: false, error: 'DEVICE_NOT_REGISTERED' }
  await page.click('#text')
  await page.type('More')
  await page.press('Enter')
  await shows('This device is not paired (or was revoked).')
  const { port } = server
  await server.close()
  // The refused text is still in the field, so Enter sends it again, now to a closed port.
  await page.press('Enter')
  await shows('Cannot reach the desktop')
  await serve(port)
  await shows('Done.')
  // A successful read clears the refusal only when it is the one about reaching the desktop.
  await page.until('document.querySelector("#refusal").hidden')
  expect(await page.evaluate('document.querySelector("#text").value')).toBe('More')
})

test('in Arabic the page turns around, and a long command can be read to its end', async () => {
  await open('ar-EG')
  await shows('خامل — أرسل مهمة من هاتفك.')
  // 900 letters without a space would push the page wider than the screen if they did not wrap.
  state = { ...IDLE, running: true, pendingApproval: card('one', `${'x'.repeat(900)} end`) }
  await shows('اسمح مرة')
  const [direction, width, isReadable] = await page.evaluate<unknown[]>(`(() => {
    const text = document.querySelector('#card pre')
    text.scrollTop = text.scrollHeight
    const { bottom } = text.getBoundingClientRect()
    const approve = document.querySelector('#card .is-main').getBoundingClientRect()
    return [getComputedStyle(document.body).direction, document.documentElement.scrollWidth,
      text.textContent.endsWith(' end') && bottom < approve.top && approve.bottom < innerHeight]
  })()`)
  // 390 is the emulated screen width, so nothing sticks out sideways.
  expect([direction, width, isReadable]).toEqual(['rtl', 390, true])
})

// Without a code or token the page asks nothing and says so itself; with a code, the reason comes
// from the desktop's error.
test.each([
  ['', 'This link has no pairing code. Scan the fresh QR from Settings.'],
  [LINK, 'This QR was already used by a phone. Scan a fresh one from Settings.'],
])('a phone that is not let in is told why: %j', async (hash, reason) => {
  replies['/api/pair'] = { ok: false, error: 'PAIRING_CODE_ALREADY_USED' }
  await open('en', hash)
  await shows(reason)
})
