/*
 * Pins down how failed requests are worded, for errors and for HTTP statuses. The cases compare
 * beginnings and ends, so the advice in between can be reworded freely.
 */
import { expect, test } from 'vitest'
import { classifyFetchError, explainHttpStatus } from './fetchErrors.ts'

/**
 * The shape that Node's `fetch` throws: a general message outside, the telling code in the cause.
 */
const caused = (cause: object) => new TypeError('fetch failed', { cause })
/**
 * An error that is its own cause; following it without a limit would not end.
 */
const looped: { message: string; cause?: object } = { message: '' }
looped.cause = looped

// Each row holds an error, how its sentence starts and, where it matters, how it ends; otherwise a
// closing bracket will do.
test.each([
  [
    caused({ code: 'ENOTFOUND' }),
    'DNS resolution failed for "x.test" — ',
    '(raw error: fetch failed | code: ENOTFOUND)',
  ],
  [new DOMException('The operation was aborted due to timeout', 'TimeoutError'), 'timed out after 15000 ms '],
  [{ name: 'TimeoutError', message: '' }, 'timed out after 15000 ms ', 'code: TimeoutError)'],
  [caused({ code: 'CERT_HAS_EXPIRED' }), 'TLS certificate verification failed for "x.test" '],
  [caused({ code: 'ECONNREFUSED' }), 'connection refused by "x.test" '],
  [caused({ code: 'EHOSTUNREACH' }), 'network unreachable '],
  [caused({ code: 'ECONNRESET' }), 'connection reset while talking to "x.test". '],
  [looped, 'network request to "x.test" failed. Fix: '],
  ['teapot', 'network request to "x.test" failed. Fix: ', '(raw error: teapot)'],
])('%j is explained', (error, start, end = ')') => {
  const text = classifyFetchError(error, 'https://x.test/a', 15_000)
  expect([text.slice(0, start.length), text.slice(-end.length)]).toEqual([start, end])
})

test('an address that is none stands for its host', () => {
  expect(classifyFetchError(new Error('no'), 'http//x', 1)).toMatch(/^network request to "http\/\/x" failed/)
})

// The blank after "Forbidden" must vanish. 503, 302 and 418 have no text of their own and are
// explained by their range.
test.each([
  [404, '', 'HTTP 404 from u — not found ('],
  [403, 'Forbidden ', 'HTTP 403 Forbidden from u — access refused '],
  [503, '', 'HTTP 503 from u — server-side error'],
  [302, '', 'HTTP 302 from u — redirect could not be resolved'],
  [418, '', 'HTTP 418 from u — unexpected response'],
])('status %d "%s": %s', (status, reason, start) => {
  expect(explainHttpStatus(status, reason, 'u').startsWith(start)).toBe(true)
})
