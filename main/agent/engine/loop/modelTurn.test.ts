/*
 * Plays failing, silent and broken-off models against the whole loop and checks when one turn asks
 * again, changes model, continues or gives up. Tests about time replace fetch and the clock, so
 * the loop has to be started without await and the clock moved before its result can settle. Tests
 * about what is sent use a scripted model server, with no wait between attempts. Both kinds judge
 * by the number of requests, the events of the run and the error text its sink holds.
 */
import { afterEach, expect, test, vi } from 'vitest'
import {
  type ModelServer,
  type Script,
  startModelServer,
  turn,
} from '../../../../test/support/modelServer/index.ts'
import { testRun } from '../../../../test/support/testRun.ts'
import { toolContext } from '../../../../test/support/toolContext.ts'
import type { Run } from '../run/run.ts'
import { agentLoop } from './agentLoop.ts'

let server: ModelServer | undefined
afterEach(() => server?.close())

/**
 * A single turn is allowed, so all requests that a test counts belong to one model turn, retries
 * and continuations included.
 */
const ask = (run: Run) => {
  const { ctx } = toolContext(run.workspace, { signal: run.signal })
  return agentLoop(run, {
    system: 'You help.',
    messages: [{ role: 'user', text: 'Hello?' }],
    tools: [],
    ctx,
    maxTurns: 1,
  })
}

type Told = ReturnType<typeof testRun>['events']
/**
 * Trimmed because some notices carry line breaks around their text, as the one about an
 * interrupted stream does.
 */
const notices = (events: Told, kind: string) =>
  events.flatMap((event) => (event.type === 'sys_notice' && event.kind === kind ? [event.text.trim()] : []))

/** A network of the test's own, under a clock that only the test moves. Answers when each request was made. */
function underFakeClock(answer: (signal: AbortSignal) => Promise<Response>) {
  vi.useFakeTimers()
  // The caller holds this very array, so requests made later show up in it. A second call starts a
  // new one, which keeps two runs within one test apart.
  const times: number[] = []
  vi.stubGlobal('fetch', (_url: string, { signal }: { signal: AbortSignal }) => {
    times.push(Date.now())
    return answer(signal)
  })
  return times
}

/** An answer that begins with this, and then brings nothing but a sign of life every minute. */
const silentAfter = (delta: object) => async (signal: AbortSignal) => {
  const body = new ReadableStream<Uint8Array>({
    start(controller) {
      const send = (line: string) => controller.enqueue(new TextEncoder().encode(`${line}\n\n`))
      // A line that begins with a colon is a comment in an event stream: bytes arrive, but no
      // data.
      const alive = setInterval(send, 60_000, ': alive')
      // The stubbed fetch has to honour the signal itself. Reading then fails with the reason of
      // the abort, and the interval ends with it instead of ticking on.
      signal.addEventListener('abort', () => {
        clearInterval(alive)
        controller.error(signal.reason)
      })
      send(`data: ${JSON.stringify({ choices: [{ index: 0, delta }] })}`)
    },
  })
  return new Response(body)
}

// One try and the six default waits make seven. Failover is allowed and a second key is there, but
// a network error counts as slow, and a slow model is not replaced.
test('a broken connection is tried again on the same model, seven times in all', async () => {
  const times = underFakeClock(() => Promise.reject(new TypeError('fetch failed')))
  const { run, events } = testRun({
    agent: { maxRetries: 0, allowModelFailover: true },
    providers: { custom: { apiKey: 'a' }, openai: { apiKey: 'b' } },
  })
  const ended = ask(run)
  await vi.runAllTimersAsync()
  const { stopReason, usage } = await ended
  expect(stopReason).toBe('error')
  expect(usage.attempts).toHaveLength(7)
  expect(run.sink.errorText).toBe('Network error — check connection/proxy. (provider: custom)')
  // The notice is raised after each failed attempt, yet the user sees it once.
  expect(notices(events, 'slow_provider')).toHaveLength(1)
  expect(notices(events, 'failover')).toEqual([])

  const waits = times.slice(1).map((time, index) => time - (times[index] ?? 0))
  expect(waits).toHaveLength(6)
  // Each wait is varied by up to a fifth either way: 200 ms may become 160 to 240, and 1200 ms may
  // become 960 to 1440.
  for (const [index, ms] of [200, 400, 600, 800, 1000, 1200].entries()) {
    expect(waits[index]).toBeGreaterThanOrEqual(ms * 0.8)
    expect(waits[index]).toBeLessThanOrEqual(ms * 1.2)
  }
})

test('a model that says nothing is given up after 20 seconds, one that reasons is not', async () => {
  const silent = underFakeClock(silentAfter({ role: 'assistant' }))
  const mute = testRun()
  const first = ask(mute.run)
  await vi.advanceTimersByTimeAsync(19_900)
  expect(silent).toHaveLength(1)
  // Now at 21.4 seconds, which leaves room for the limit of 20 and the short wait before the next
  // attempt.
  await vi.advanceTimersByTimeAsync(1_500)
  expect(silent).toHaveLength(2)
  mute.abort()
  await expect(first).rejects.toThrow()

  const reasoning = underFakeClock(silentAfter({ reasoning_content: 'Hm.' }))
  const deep = testRun()
  const second = ask(deep.run)
  // Nine times the limit for silence, with one piece of reasoning at the start and only comment
  // lines after it.
  await vi.advanceTimersByTimeAsync(180_000)
  expect(reasoning).toHaveLength(1)
  expect(deep.events.filter(({ type }) => type === 'heartbeat').length).toBeGreaterThanOrEqual(180)
  deep.abort()
  await expect(second).rejects.toThrow()
  expect(vi.getTimerCount()).toBe(0)
})

test('long thinking is told by its own length, not by how long ago the run first thought', async () => {
  underFakeClock(silentAfter({ reasoning_content: 'Hm.' }))
  const { run, events, abort } = testRun()
  // Since then the user has looked at a card.
  run.thinking.started = Date.now() - 60_000
  const asked = ask(run)
  // Counted from the old mark the thinking would be 61 seconds long; what is under way has lasted
  // one.
  await vi.advanceTimersByTimeAsync(1_000)
  expect(notices(events, 'thinking')).toEqual([])
  abort()
  await expect(asked).rejects.toThrow()
})

test('the hours for which the machine slept are no silence', async () => {
  const times = underFakeClock(silentAfter({ content: 'Half' }))
  const { run, abort } = testRun()
  const ended = ask(run)
  await vi.advanceTimersByTimeAsync(5_000)
  // Moves the date without firing timers, as a sleeping machine does. With the next step, 19
  // seconds have ticked while the clock shows over three hours.
  vi.setSystemTime(Date.now() + 3 * 3_600_000)
  await vi.advanceTimersByTimeAsync(14_000)
  expect(run.sink.errorText).toBeNull()
  expect(times).toHaveLength(1)
  await vi.advanceTimersByTimeAsync(7_000)
  await ended
  expect(run.sink.errorText).toBe('Network error — check connection/proxy. (provider: custom)')
  abort()
})

async function serve(...turns: Script[]) {
  server = await startModelServer(turns)
  // Two waits of zero allow three attempts per model without slowing the test.
  vi.stubEnv('VAROVA_TURN_RETRY_DELAYS_MS', '0,0')
  return server
}

test('a failure that no retry can help ends at once', async () => {
  const { url, requests } = await serve(turn.error(402))
  const { run } = testRun({ url })
  expect(await ask(run)).toMatchObject({
    stopReason: 'error',
    finalText: '',
    usage: { attempts: { length: 1 } },
  })
  expect(run.sink.errorText).toMatch(/^Insufficient credits \(402\)/)
  expect(requests).toHaveLength(1)
})

test('another model steps in where the user allowed it, with a key of its own', async () => {
  // Filtered before any word was shown, so asking again is allowed. Three of these use up the
  // attempts of the first model.
  const filtered = turn.text([], { stop: 'content_filter', usage: { input: 10, output: 0 } })
  const { url, requests } = await serve(filtered, filtered, filtered, turn.text('Hello.'))
  const { run, events } = testRun({
    agent: { allowModelFailover: true },
    providers: { custom: { apiKey: 'a' }, openai: { apiKey: 'openai-key', baseUrl: url } },
    creds: { apiKey: 'custom-key', baseUrl: url },
  })
  const { finalText, usage } = await ask(run)
  expect(finalText).toBe('Hello.')
  expect(notices(events, 'failover')).toEqual(['Trying another configured model (2/2)…'])
  const said = events.flatMap((event) =>
    event.type === 'answering' ? [event.provider] : event.type === 'text_delta' ? [event.text] : [],
  )
  // The last entry hands the page back to the run's own model once the other has answered.
  expect(said).toEqual(['openai', 'Hello.', 'custom'])
  expect(usage.attempts.map(({ provider }) => provider)).toEqual(['custom', 'custom', 'custom', 'openai'])
  expect(requests.map(({ headers }) => headers.authorization)).toEqual([
    ...Array(3).fill('Bearer custom-key'),
    'Bearer openai-key',
  ])
})

/** Breaks off behind a call that has begun, where the provider layer itself does not go on. */
const brokenOff = (text: string) => turn.tool('read_file', ['{"pa'], { text, ending: 'cut' })

// Two retries are configured, but they count only while nothing is visible. Visible text is bound
// by the budget for continuations instead, which is not set here.
test('an answer that broke off in sight of the user is not begun anew', async () => {
  const { url, requests } = await serve(brokenOff('Half an'))
  const { run, events } = testRun({ url })
  expect(await ask(run)).toMatchObject({ stopReason: 'error', finalText: 'Half an' })
  expect(requests).toHaveLength(1)
  expect(notices(events, 'sys')).toEqual([`[stream interrupted — ${run.sink.errorText}]`])
})

test('but it can be continued', async () => {
  const { url, requests } = await serve(brokenOff('Half an'), turn.text(' answer.'))
  vi.stubEnv('VAROVA_STREAM_CONTINUE_BUDGET', '1')
  const { run } = testRun({ url })
  // Only the second piece is the final text; the first stays in the conversation as a message of
  // its own, followed by the request to go on.
  expect(await ask(run)).toMatchObject({ stopReason: 'end_turn', finalText: ' answer.' })
  expect(requests[1]?.conversation.map(({ text }) => text)).toEqual([
    'Hello?',
    'Half an',
    expect.stringContaining('CONTINUE EXACTLY where you left off'),
  ])
})

test('a run that is stopped during a wait ends with what had gone wrong', async () => {
  const times = underFakeClock(() => Promise.reject(new TypeError('fetch failed')))
  const { run, abort } = testRun({ agent: { maxRetries: 0 } })
  const ended = ask(run)
  // Inside the first wait, which lasts at least 160 ms. The abort then surfaces as the network
  // error and not as its own reason.
  await vi.advanceTimersByTimeAsync(50)
  abort()
  await expect(ended).rejects.toThrow('fetch failed')
  expect(times).toHaveLength(1)
})
