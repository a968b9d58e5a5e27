/*
 * Runs `guardedFetch` against small local servers to hold it to its rules on hosts, redirects,
 * secret headers and stopping. Most cases go through `ask`, which reduces the outcome to one
 * string, and give their own look-up where a name must seem to be outside. What a server has
 * `seen` shows whether a request got through at all, which the answer alone would not prove.
 */
import type { LookupAddress } from 'node:dns'
import { expect, test } from 'vitest'
import { webServer } from '../../../test/support/webServer.ts'
import { readBodyCapped } from './body.ts'
import { type FetchLimits, guardedFetch, type WebRequest } from './guardedFetch.ts'

/**
 * Its controller is dropped, so this signal never fires; the test of stopping brings its own.
 */
const { signal } = new AbortController()

/**
 * Gives status and body in one string, as in "200 page", or the error's text. Without `fullAccess`
 * the guard is at its strictest, so a test that talks to this machine directly has to ask for it.
 */
async function ask(url: string, { fullAccess = false, ...given }: Partial<Asked> = {}) {
  // What is not part of the request, such as `lookUp` or `allowedHosts`, is left over as limits.
  const { method, headers = {}, body, ...limits } = given
  // A missing method or body is left out rather than passed as undefined.
  const request = { headers, ...(method && { method }), ...(body && { body }) }
  const fetched = await guardedFetch(url, request, { timeoutMs: 5_000, ...limits }, { fullAccess, signal })
  return fetched.ok
    ? `${fetched.response.status} ${(await readBodyCapped(fetched.response, 99)).text}`
    : fetched.error
}
type Asked = WebRequest & FetchLimits & { fullAccess: boolean }

/** A name of the web for the guard, which is asked first; the socket finds this machine. */
async function outside(): Promise<LookupAddress[]> {
  // The first reading of `address` gives the public one and takes it off the list; every later
  // reading gives 127.0.0.1. The list is made anew for each look-up, so each one starts with the
  // public address again.
  const addresses = ['93.184.216.34', '127.0.0.1']
  return [
    {
      family: 4,
      get address() {
        return (addresses.length > 1 ? addresses.shift() : addresses[0]) ?? ''
      },
    },
  ]
}

test('neither a name nor a redirect leads inside', async () => {
  const { port, seen } = await webServer(({ url }, response) => {
    const location = url === '/ftp' ? 'ftp://x.test/' : `http://127.1:${port}/`
    if (url === '/') response.end('page')
    else response.writeHead(302, { location }).end()
  })
  const origin = `http://site.test:${port}`
  expect(await ask(origin, { lookUp: outside })).toBe('200 page')
  expect(await ask(`${origin}/in`, { lookUp: outside })).toBe(
    'Blocked host (SSRF guard): 127.0.0.1. Loopback/link-local/private addresses require fullAccess mode.',
  )
  expect(await ask(`${origin}/ftp`, { lookUp: outside })).toBe('Only http/https URLs are supported.')
  // The requests above have been noted by the server; emptied, the list can show that the next one
  // does not arrive.
  seen.length = 0
  // One private address among the answers is enough for a refusal, even when a public one comes
  // first.
  const both = async () => ['93.184.216.34', '127.0.0.1'].map((address) => ({ address, family: 4 }))
  expect(await ask(origin, { lookUp: both })).toBe(
    'Blocked host (SSRF guard, resolved IP): site.test. Private/loopback/link-local targets require fullAccess mode.',
  )
  expect(seen).toEqual([])
})

test('where only https will do, plain http is refused by name, and asked nothing', async () => {
  const { url, seen } = await webServer((_request, response) => response.end('page'))
  const limits = { timeoutMs: 5_000, httpsOnly: true }
  // Full access does not lift this limit. `refused` holds the address as the parser writes it,
  // hence `href`.
  expect(await guardedFetch(url, { headers: {} }, limits, { fullAccess: true, signal })).toEqual({
    ok: false,
    error: 'Only https URLs are supported.',
    refused: new URL(url).href,
  })
  expect(seen).toEqual([])
})

test('what is secret stays with the origin that it was meant for', async () => {
  const other = await webServer((_request, response) => response.end('there'))
  // Two hops in one test: `/` leads to `/next` on the same origin, and `/next` to the other
  // server, whose port makes it another origin.
  const first = await webServer(({ url }, response) => {
    response.writeHead(302, { location: url === '/' ? '/next' : other.url }).end()
  })
  const headers = { Authorization: 'Bearer t', cookie: 'a=1', 'x-a': '1' }
  expect(await ask(first.url, { method: 'POST', headers, body: 'text', fullAccess: true })).toBe('200 there')
  // The hop within the origin still carries the authorization.
  expect(first.seen.map(({ headers }) => headers.authorization)).toEqual(['Bearer t', 'Bearer t'])
  // Method, body and the harmless header arrive at the other origin; the two secret ones do not.
  // Browsers would turn a POST into a GET on a 302, but here it stays. The default stands in for a
  // request that was not made, and the comparison then fails.
  const [{ method, body, headers: got } = { headers: {} as Record<string, string> }] = other.seen
  expect([method, body, got['x-a'], got.authorization, got.cookie]).toEqual([
    'POST',
    'text',
    '1',
    undefined,
    undefined,
  ])
})

test('three redirects are followed; one that leads nowhere is the answer', async () => {
  const { url } = await webServer((request, response) => {
    // The number in the path is how many redirects are left: `/3` passes `/2` and `/1` and ends at
    // `/0`. `/x` gives NaN, which is neither 0 nor above it, so the answer is a 302 without a
    // location.
    const left = Number(request.url.slice(1))
    if (left === 0) response.end('end')
    else response.writeHead(302, left > 0 ? { location: `/${left - 1}` } : {}).end('gone')
  })
  expect(await ask(`${url}/3`, { fullAccess: true })).toBe('200 end')
  expect(await ask(`${url}/4`, { fullAccess: true })).toBe('Too many redirects (> 3).')
  // The status comes back, but the body "gone" is not expected with it.
  expect(await ask(`${url}/x`, { fullAccess: true })).toBe('302 ')
})

test("the user's list of hosts holds on every hop, with full access too", async () => {
  const { url, port } = await webServer((_request, response) => {
    response.writeHead(302, { location: `http://localhost:${port}/` }).end()
  })
  expect(await ask(url, { fullAccess: true, allowedHosts: ['127.0.0.1'] })).toContain(
    'Blocked by network allowlist: "localhost" is not on the allowed hosts (127.0.0.1). ',
  )
})

test.each([
  ['nowhere', 'Invalid URL: nowhere'],
  ['file:///etc/passwd', 'Only http/https URLs are supported.'],
  ['http://gone.test/', 'DNS resolution failed for "gone.test" — '],
])('%s: %s', async (url, error) => {
  // Fails as a resolver does for an unknown name. The first two rows expect errors that have
  // nothing to do with it.
  const lookUp = () => Promise.reject(Object.assign(new Error('no'), { code: 'ENOTFOUND' }))
  expect(await ask(url, { lookUp })).toContain(error)
})

test('stopping the run ends the request', async () => {
  const stop = new AbortController()
  // The server stops the run as soon as the request arrives and sends no answer. With 60 seconds
  // allowed, it is the signal and not the time limit that has to end the wait.
  const { url } = await webServer(() => stop.abort())
  const fetched = await guardedFetch(
    url,
    { headers: {} },
    { timeoutMs: 60_000 },
    { fullAccess: true, signal: stop.signal },
  )
  expect(fetched.ok).toBe(false)
})
