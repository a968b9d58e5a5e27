/*
 * Runs OAuth sign-in, renewal and storage against small HTTP servers on this machine. signInServer
 * plays the authorization server, browser installs a platform whose openExternal calls the
 * redirect address back, and startOAuthFlow runs between the two. State outlives a test: the
 * installed platform stays until another replaces it, and the store keeps its tokens in a module
 * variable, so the tests that store something use the id x, which is cleared after each. The last
 * test signs nobody in and checks which addresses may be asked or opened.
 */
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { MCPServerConfig } from '../../../../shared/mcp.ts'
import { tempFolder } from '../../../../test/support/tempFolder.ts'
import { webServer } from '../../../../test/support/webServer.ts'
import { createHeadlessPlatform } from '../../../platform/headless.ts'
import { platform, setPlatform } from '../../../platform/index.ts'
import { setAgentEventSink } from '../agentEvents.ts'
import { resolveElicitation } from '../decisions.ts'
import { assertSafeExternalUrl, assertSafeFetchTarget, httpJson } from './exchange.ts'
import { authHeadersFor } from './headers.ts'
import { startOAuthFlow } from './signIn.ts'
import { clearOAuth, keepToken, oauthStatusFor } from './store.ts'

beforeEach(() => void vi.stubEnv('VAVEDI_TEST_USERDATA', tempFolder()))
// The store reads its file once and then answers from memory, so a new folder alone would not make
// it forget the last test's token.
afterEach(() => void clearOAuth('x'))

/** A server that signs its users in by itself. */
async function signInServer() {
  // Numbers the grants, so a test can tell from the token how many times /token was asked.
  let tokens = 0
  const server = await webServer(({ url, body }, response) => {
    const at = (path: string) => `http://127.0.0.1:${server.port}${path}`
    // Functions, not values: this object is built anew for each request, and only the answer that
    // is asked for may count up a token or parse the body. The lifetime of 29 seconds lies below
    // the 30 second refresh margin, so a token is due for renewal as soon as it is granted.
    const answers: Record<string, () => object> = {
      '/.well-known/oauth-authorization-server/mcp': () => ({
        authorization_endpoint: at('/authorize'),
        token_endpoint: at('/token'),
        registration_endpoint: at('/register'),
        scopes_supported: ['read', 'write'],
      }),
      '/register': () => ({ client_id: 'c1', ...JSON.parse(body) }),
      '/token': () => ({ access_token: `token-${++tokens}`, refresh_token: 'again', expires_in: 29 }),
    }
    const answer = answers[url]
    response.writeHead(answer ? 200 : 404).end(JSON.stringify(answer?.() ?? {}))
  })
  return server
}

const serverAt = (url: string): MCPServerConfig => ({ id: 'x', name: 'X', transport: 'http', url })

/** A desktop whose browser comes back at once, with whatever `changed` makes of the answer. */
function browser(changed: (answer: Record<string, string>) => Record<string, string> = (answer) => answer) {
  const opened: URL[] = []
  const { paths } = platform()
  // Reversing the bytes is enough to show that a secret was encoded on its way to the file.
  // Buffer.reverse works in place, so decrypt reverses a copy and leaves the caller's bytes alone.
  const keystore = {
    ...platform().keystore,
    available: () => true,
    encrypt: (text: string) => Buffer.from(text).reverse(),
    decrypt: (bytes: Buffer) => Buffer.from(bytes).reverse().toString(),
  }
  const openExternal = async (address: string) => {
    const url = new URL(address)
    opened.push(url)
    const { redirect_uri = '', state = '' } = Object.fromEntries(url.searchParams)
    // Not awaited, as a real browser also returns before the page has been loaded. The flow goes
    // on to wait for the code while this request is under way.
    void fetch(`${redirect_uri}?${new URLSearchParams(changed({ code: 'the-code', state }))}`)
    return { ok: true } as const
  }
  // The paths come from the platform that was there before, so the store goes on using the same
  // folder.
  setPlatform({ ...createHeadlessPlatform(), paths, keystore, openExternal })
  return opened
}

test('the user signs in once, and the token is renewed once for all who need it', async () => {
  const server = await signInServer()
  const opened = browser()
  const url = `${server.url}/mcp`
  expect(await startOAuthFlow(serverAt(url))).toMatchObject({ ok: true, tokens: { clientId: 'c1' } })
  const [page] = opened
  expect(page?.searchParams.get('scope')).toBe('read write')
  const registration = server.seen.find(({ url }) => url === '/register')
  expect(JSON.parse(registration?.body ?? '').redirect_uris).toEqual([page?.searchParams.get('redirect_uri')])

  const file = readFileSync(join(platform().paths.userData(), 'mcp-oauth.json'), 'utf8')
  expect(file).toContain('"enc:')
  expect(file).not.toContain('token-1')

  // Both calls find the same record, due for renewal, and share one refresh. Two separate
  // refreshes would have produced token-2 and token-3.
  const both = await Promise.all([authHeadersFor('x', url), authHeadersFor('x', url)])
  expect(both.map(({ headers }) => headers.authorization)).toEqual(['Bearer token-2', 'Bearer token-2'])
  const asked = server.seen.length
  // Another port is another origin, so the stored token is withheld. The unchanged request count
  // shows that no renewal was tried either.
  expect(await authHeadersFor('x', 'http://127.0.0.1:1/mcp')).toEqual({ headers: {}, status: 'none' })
  expect(server.seen).toHaveLength(asked)
  expect(oauthStatusFor('x')).toMatchObject({ signedIn: true, issuer: server.url })
})

test('an answer that belongs to another sign-in is none', async () => {
  const server = await signInServer()
  browser(({ code = '' }) => ({ code, state: 'forged' }))
  expect(await startOAuthFlow(serverAt(`${server.url}/mcp`))).toEqual({
    ok: false,
    error: 'no authorization code received',
  })
  // The flow ends before the token exchange, so nothing has reached the store.
  expect(oauthStatusFor('x')).toBeNull()
})

test('a failed renewal keeps what is stored', async () => {
  const { url, port } = await webServer((request, response) => {
    // Every path but /t answers with this metadata, so discovery succeeds wherever it looks and
    // only the renewal is refused.
    const found = { authorization_endpoint: `${url}/a`, token_endpoint: `${url}/t` }
    const isToken = request.url === '/t'
    response.writeHead(isToken ? 400 : 200).end(isToken ? 'bad grant' : JSON.stringify(found))
  })
  // The issuer has to equal the origin of the url, or authHeadersFor would answer none before it
  // looks at the expiry. An expiresAt of 1 is one millisecond after the epoch, long past.
  const record = { accessToken: 'a', clientId: 'c', issuer: `http://127.0.0.1:${port}`, expiresAt: 1 }
  keepToken('x', record)
  expect(await authHeadersFor('x', url)).toMatchObject({ headers: {}, status: 'expired' })
  // With a refresh token the same record gets as far as /t, whose status and text end up in the
  // detail.
  keepToken('x', { ...record, refreshToken: 'r' })
  expect(await authHeadersFor('x', url)).toMatchObject({ detail: 'refresh returned HTTP 400: bad grant' })
  expect(oauthStatusFor('x')).toMatchObject({ signedIn: true, expiresAt: 1 })
})

test('whoever has users sign in elsewhere names the addresses that the other names', async () => {
  const issuer = await signInServer()
  const base = issuer.url
  // The issuer ends in /mcp because signInServer publishes its metadata under the well-known path
  // with that suffix. Apart from the token endpoint, which the caller chooses, the addresses agree
  // with what is published there.
  const metadata = (token: string) => ({
    issuer: `${base}/mcp`,
    authorization_endpoint: `${base}/authorize`,
    token_endpoint: token,
    registration_endpoint: `${base}/register`,
  })
  let token = `${base}/token`
  const server = await webServer((_request, response) => response.end(JSON.stringify(metadata(token))))
  const opened = browser()
  const cards: unknown[] = []
  // Accepts in a microtask, so the code that sends the event can first run on to its end or its
  // next await.
  setAgentEventSink((event) => {
    cards.push(event)
    if (event.type === 'approval_request')
      queueMicrotask(() => resolveElicitation(event.requestId, { action: 'accept' }))
  })
  expect(await startOAuthFlow(serverAt(server.url))).toMatchObject({ ok: true })
  expect(cards).toMatchObject([
    {
      title: `Sign in at ${new URL(base).host} for "X"?`,
      detail: `${new URL(server.url).host} will receive this access.`,
    },
  ])
  // The running server reads this variable for each request, so its metadata now names its own
  // token endpoint while the issuer still names another. The second flow stops at discovery, and
  // the count of opened pages stays at one.
  token = `${server.url}/token`
  expect(await startOAuthFlow(serverAt(server.url))).toMatchObject({
    error: expect.stringContaining('no OAuth'),
  })
  expect(opened).toHaveLength(1)
})

test('what a server names leads neither into the network of the user nor to another protocol', async () => {
  for (const address of [
    'http://10.1.2.3/',
    'http://[fe80::1]/',
    'http://[::ffff:192.168.1.1]/',
    'http://0.0.0.0/',
  ])
    expect(() => assertSafeFetchTarget(address)).toThrow('private and link-local')
  expect(() => assertSafeFetchTarget('ftp://a.test')).toThrow('only http and https')
  // Loopback may be asked, unlike the private and link-local addresses above.
  expect(assertSafeFetchTarget('http://[::1]/').hostname).toBe('[::1]')
  // For https the browser check does not look at the host, so a private address passes here
  // although httpJson would refuse it.
  expect(assertSafeExternalUrl('https://10.0.0.1/').protocol).toBe('https:')
  expect(() => assertSafeExternalUrl('http://a.test/')).toThrow('only allowed on localhost')
  expect(() => assertSafeExternalUrl('file:///etc/passwd')).toThrow('only https:// and http://')

  // The name itself looks harmless, so the refusal can only come from the lookup made while
  // connecting.
  const inside = vi.fn(async () => [{ address: '169.254.169.254', family: 4 }])
  await expect(httpJson('http://site.test/', {}, inside)).rejects.toThrow(
    'resolves to a private network address',
  )
  const { url } = await webServer((_request, response) =>
    response.writeHead(302, { location: 'http://169.254.169.254/' }).end(),
  )
  // A GET follows the redirect, and the new address is checked like the first. The POST below does
  // not follow it: the 302 itself is the answer, and the body is sent nowhere else.
  await expect(httpJson(url)).rejects.toThrow('private and link-local')
  expect(await httpJson(url, { method: 'POST', body: 'code' })).toMatchObject({ status: 302 })
})
