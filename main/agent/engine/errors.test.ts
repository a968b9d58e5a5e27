import { expect, test } from 'vitest'
import { ProviderHttpError } from '../providers/errors.ts'
import { briefErr, friendlyError, isFatalProviderError, isSlowProviderError } from './errors.ts'

const MODEL = { provider: 'custom', model: 'm1' } as const
const CHECK = 'Check Settings → AI providers.'

test.each([
  [new ProviderHttpError(402, 'no_credits', 'x'), /^Insufficient credits \(402\)/],
  [new ProviderHttpError(0, 'network', 'x'), 'Network error — check connection/proxy. (provider: custom)'],
  [new Error('getaddrinfo ENOTFOUND api.test'), 'Network error — check connection/proxy. (provider: custom)'],
  [
    new ProviderHttpError(404, 'not_found', 'x'),
    'Model not found (404): m1. Check the model name in Settings.',
  ],
  [new ProviderHttpError(413, 'bad_request', 'Too large'), 'Bad request (413): Too large'],
  [
    new ProviderHttpError(302, 'wrong_address', `Leads on to https://${'a'.repeat(99)}`),
    /^Leads on .*a{99}$/,
  ],
  [new Error('HTTP 400 from the proxy'), 'Bad request (400): HTTP 400 from the proxy'],
  [new Error('stopped: content_filter'), /^The provider safety filter/],
  // A number inside another one is no status.
  [new ProviderHttpError(429, 'rate_limited', 'Limit 40000, Used 39402'), /^Rate limited \(429\)/],
  [new Error('Used 39402 of 14000'), 'Used 39402 of 14000'],
  [new Error('{"error":{"message":"Try later"}}'), 'Try later'],
  [new Error(`{"error":{"message":"${'long '.repeat(90)}"}}`), /^(?:long ){59}long$/],
  [new Error('Verify your project "x" first'), 'Verify your project "x" first'],
  [new Error('Unexpected {"a":1}'), CHECK],
  [undefined, 'undefined'],
])('%s: %s', (failure, sentence) => {
  expect(friendlyError(failure, MODEL)).toMatch(sentence)
})

test('a notice shows a failure in one short line, without secrets', () => {
  const line = briefErr(new Error(`first\n\n  second sk-ant-api03-${'a'.repeat(40)} ${'x'.repeat(200)}`))
  expect(line).toMatch(/^first second /)
  expect(line).not.toContain('sk-ant-api03-aaaa')
  expect(line).toHaveLength(160)
})

test('a wrong key ends the attempts, a stalled stream does not', () => {
  expect(isFatalProviderError(new ProviderHttpError(401, 'invalid_key', 'x'))).toBe(true)
  expect(isFatalProviderError(new Error('stream idle watchdog'))).toBe(false)
  expect(isSlowProviderError(new Error('stream idle watchdog'))).toBe(true)
  expect(isSlowProviderError(null)).toBe(false)
})
