import { expect, test } from 'vitest'
import {
  httpError,
  networkErrorMessage,
  providerErrorKindOf,
  StreamDroppedError,
  sanitizeErrorText,
} from './errors.ts'

test.each<[number, string, string, string]>([
  [
    402,
    '{"error":{"message":"pay"}}',
    'no_credits',
    'Insufficient credits (402): this provider account has no balance. Add credits to the provider account or switch the provider/key in Settings → Providers.',
  ],
  [403, '{"error":"Not  in your\\nregion"}', 'forbidden', 'Access forbidden (403): Not in your region'],
  [404, '{"detail":[3]}', 'not_found', 'Model not found (404): Model not found'],
  [
    422,
    '{"object":"error","message":{"detail":[{"loc":["body","x"],"msg":"Extra inputs"}]}}',
    'bad_request',
    'Provider error 422: Extra inputs',
  ],
  [
    400,
    '[{"error":{"code":400,"message":"Unknown name"}}]',
    'bad_request',
    'Provider error 400: Unknown name',
  ],
  [
    400,
    '{"error":{"code":"context_length_exceeded","message":"Too long."}}',
    'context_full',
    'Provider error 400: Too long.',
  ],
  [500, '{"error":', 'server_error', 'Provider error 500: Busy'],
  [418, 'ممنوع', 'bad_request', 'Provider error 418: Busy'],
  [400, 'x'.repeat(2000), 'bad_request', `Provider error 400: ${'x'.repeat(300)}`],
])('%i with %.20s reads as %s', async (status, body, kind, message) => {
  const error = await httpError(new Response(body, { status, statusText: status === 404 ? '' : 'Busy' }))
  expect(error).toMatchObject({ name: 'ProviderHttpError', status, kind, message })
})

test.each([
  [new Error('402: rate limit'), 'no_credits'],
  [new Error('Rate-limit reached'), 'rate_limited'],
  [new Error('code 4029'), 'unknown'],
  [new Error('got a 502 from upstream'), 'server_error'],
  [Object.assign(new Error('no'), { status: 503 }), 'server_error'],
  [Object.assign(new Error('no'), { code: 'ECONNRESET' }), 'network'],
  ['fetch failed', 'network'],
  [undefined, 'unknown'],
])('%s is %s', (failure, kind) => {
  expect(providerErrorKindOf(failure)).toBe(kind)
})

test('a lost connection says why, also where the cause has only a code', () => {
  const refused = Object.assign(new AggregateError([]), { code: 'ECONNREFUSED' })
  expect(networkErrorMessage(new TypeError('fetch failed', { cause: refused }))).toBe(
    'fetch failed: ECONNREFUSED',
  )
})

test('no key reaches a message', () => {
  const key = `sk-proj-${'a1B2c3D4'.repeat(5)}`
  expect(sanitizeErrorText(`{"error":{"message":"Incorrect API key provided: ${key}"}}`)).not.toContain(
    'a1B2c3D4',
  )
})

test('a dropped stream says how far it came, and why it ended', () => {
  const partial = {
    partialText: 'Hello',
    partialThinking: '',
    depth: 1,
    partialToolCall: false,
  }
  expect(new StreamDroppedError(partial).message).toBe(
    'Stream ended before completion after 5 characters (connection closed before a completion signal arrived). Recovery attempts were exhausted. Retry the request or check the provider/connection in Settings.',
  )
  expect(new StreamDroppedError({ ...partial, depth: 0 }, new Error('terminated')).message).toBe(
    'Stream ended before completion after 5 characters (terminated). Retry the request or check the provider/connection in Settings.',
  )
})
