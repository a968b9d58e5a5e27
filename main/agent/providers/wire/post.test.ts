/*
 * Drives `postJsonWithRetry` against a stubbed `fetch` and checks what was sent, which notices
 * went out, how the call ended and how long it waited. Fake timers also move the clock, so the
 * waits are exact and cost no real time. Each test hands `post` a script of answers and reads
 * everything from the one object it returns.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import type { ProviderNotice } from '../types.ts'
import { type PostJsonOptions, parseRetryAfter, postJsonWithRetry } from './post.ts'

/**
 * A number is a status with an empty body, a string is a status that also asks for a wait of 120
 * seconds, and an `Error` is thrown as a failed connection would be.
 */
type Answer = number | string | Error | Response | [status: number, body: string]

beforeEach(() => {
  vi.useFakeTimers()
  // With 0.5 the jitter factor is 0.8 + 0.5 * 0.4 = 1, so each wait has its plain length.
  vi.spyOn(Math, 'random').mockReturnValue(0.5)
})

/** Posts to a provider that answers so, one answer after the other; the last one holds on. */
async function post(answers: Answer[], options: Partial<PostJsonOptions> = {}) {
  const bodies: string[] = []
  const notices: ProviderNotice[] = []
  vi.stubGlobal('fetch', async (_: string, { body }: RequestInit) => {
    bodies.push(String(body))
    // The last answer is never taken off the list, so `[429]` stands for a provider that refuses
    // for ever.
    const answer = (answers.length > 1 ? answers.shift() : answers[0]) ?? 200
    if (answer instanceof Error) throw answer
    if (answer instanceof Response) return answer
    const [status, text] = Array.isArray(answer) ? answer : [Number(answer), '']
    return new Response(text, { status, headers: typeof answer === 'string' ? { 'retry-after': '120' } : {} })
  })
  const started = Date.now()
  // Not awaited here, because its waits end only when the timers below are run. The `catch` turns
  // a failure into a plain outcome, so one matcher serves responses and errors.
  const outcome = postJsonWithRetry({
    url: 'http://model.test',
    headers: {},
    body: '0',
    signal: new AbortController().signal,
    maxRetries: 2,
    onNotice: (notice) => notices.push(notice),
    ...options,
  }).catch((error) => error)
  await vi.runAllTimersAsync()
  return { outcome: await outcome, bodies, notices, waited: Date.now() - started }
}

const unreachable = () => new TypeError('fetch failed', { cause: new Error('connect ECONNREFUSED') })

// The columns are the name, the answers, the outcome, the number of requests, the kinds of notices
// and the milliseconds waited.
test.each<[string, Answer[], { kind?: string; status?: number; message?: string }, number, string[], number]>(
  [
    [
      'a bad key costs one request',
      [401],
      { kind: 'invalid_key', message: 'Invalid API key (401). Check Settings → AI providers.' },
      1,
      [],
      0,
    ],
    [
      'a server error is retried once',
      [503],
      { kind: 'server_error', status: 503 },
      2,
      ['server_error'],
      500,
    ],
    ['a server error that stays is not', [501], { kind: 'server_error' }, 1, [], 0],
    ['a rate limit is waited out', [429, 429, 200], { status: 200 }, 3, ['rate_limited'], 750],
    ['no longer than a second at a time', ['429', 200], { status: 200 }, 2, ['rate_limited'], 1000],
    [
      'and not for ever',
      [429],
      {
        kind: 'rate_limited',
        message:
          'Rate limited (429) - retries were exhausted; the chosen provider was kept. Wait briefly, then send again.',
      },
      8,
      ['rate_limited'],
      5750,
    ],
    ['a lost connection is tried again', [unreachable(), 200], { status: 200 }, 2, ['retry'], 1500],
    [
      'within limits',
      [unreachable()],
      { kind: 'network', message: 'fetch failed: connect ECONNREFUSED' },
      3,
      ['retry', 'retry'],
      4500,
    ],
    ['a fault of our own is not', [new TypeError('Invalid URL')], { message: 'Invalid URL' }, 1, [], 0],
  ],
)('%s', async (_, answers, expected, requests, kinds, waited) => {
  const seen = await post(answers)
  expect(seen.outcome).toMatchObject(expected)
  expect(seen.bodies).toHaveLength(requests)
  // A rate limit is told once, however many waits follow; a lost connection is told before each
  // new attempt.
  expect(seen.notices.map((notice) => notice.kind)).toEqual(kinds)
  // Eight attempts at a rate limit have seven waits between them: 250 + 500 + 5 * 1000 = 5750.
  // Lost connections wait 1500 and then 3000, which makes 4500.
  expect(seen.waited).toBe(waited)
})

test('a refused request is mended a few times, without a wait', async () => {
  const seen = await post([[400, 'no']], {
    mend: (reason, { headers, body }) => (reason === 'no' ? { headers, body: `${Number(body) + 1}` } : null),
  })
  // The first request and eight mended ones make nine; after that `mend` is no longer asked.
  expect(seen).toMatchObject({ bodies: ['0', '1', '2', '3', '4', '5', '6', '7', '8'], waited: 0 })
  expect(seen.outcome).toMatchObject({ kind: 'bad_request', message: 'Provider error 400: no' })

  // The copy is a new object with the same headers and body. These two are compared, not the
  // object, so an unchanged request is not sent again.
  const same = await post([[422, 'no']], { mend: (_, refused) => ({ ...refused }) })
  expect(same.bodies).toEqual(['0'])
  expect(same.outcome).toMatchObject({ kind: 'bad_request', status: 422 })
})

test('a redirect is not followed, and its address is told without what it may hold', async () => {
  const moved = new Response(null, {
    status: 302,
    headers: { location: 'https://me:pw@other.test/v2?token=abc' },
  })
  const seen = await post([moved])
  expect(seen.bodies).toHaveLength(1)
  // The space before and the comma after the address show that name, password and query are all
  // left out.
  expect(seen.outcome).toMatchObject({
    status: 302,
    message: expect.stringContaining(' https://other.test/v2,'),
  })
})

test.each([
  [400, 2000],
  [503, 4500],
])('a refusal with %i that never ends costs two seconds', async (status, ms) => {
  // The stream is never closed, and a body can be read only once, so each answer needs a response
  // of its own.
  const endless = () =>
    new Response(
      new ReadableStream({ start: (sink) => sink.enqueue(new TextEncoder().encode('Bad word')) }),
      {
        status,
      },
    )
  // 400 is read once, for 2000 ms. 503 is read on both attempts with the backoff between them:
  // 2000 + 500 + 2000 = 4500.
  const seen = await post([endless(), endless()])
  expect(seen).toMatchObject({ outcome: { status }, waited: ms })
})

test('an abort during a wait ends the call without another request', async () => {
  const abort = new AbortController()
  // The notice goes out just before the wait, so the wait starts with a signal that is already
  // aborted and fails at once.
  const seen = await post([503], { signal: abort.signal, onNotice: () => abort.abort() })
  expect(seen).toMatchObject({ outcome: new Error('Aborted'), bodies: ['0'], waited: 0 })
})

test('without a budget nothing is sent', async () => {
  vi.stubEnv('VAROVA_PROVIDER_RETRY_BUDGET_MS', '')
  // The budget is checked before the first request, so even an answer of 200 is never fetched.
  const seen = await post([200])
  expect(seen).toMatchObject({
    outcome: { status: 0, kind: 'server_error' },
    bodies: [],
    notices: [{ kind: 'retry' }],
  })
})

test.each([
  ['0.5', 500],
  ['120', 1000],
  ['Thu, 01 Jan 1970 00:00:00 GMT', 0],
  ['soon', null],
  ['', null],
  [null, null],
])('Retry-After %j asks for %j ms', (header, ms) => {
  // Null means that the header says nothing usable and the caller picks its own wait, while 0
  // means at once. A past date gives 0, and 120 seconds are cut to the cap of 1000 ms.
  expect(parseRetryAfter(header)).toBe(ms)
})

test('half an emoji does not reach the provider', async () => {
  // The cut leaves `a` and the first half of the emoji, which JSON writes as an escape. In
  // `written` the backslash is itself escaped, so the same letters are plain text there and must
  // stay.
  const body = JSON.stringify({ cut: 'a👍'.slice(0, 2), whole: '👍', written: '\\ud83d' })
  const { bodies } = await post([200], { body })
  expect(JSON.parse(bodies[0] ?? '')).toEqual({ cut: 'a\ufffd', whole: '👍', written: '\\ud83d' })
})
