/*
 * Takes a user through the OAuth authorization code flow with PKCE and stores the resulting token.
 * Discovery comes first, then consent if the sign-in happens elsewhere, then a local listener,
 * client registration, the browser page and the exchange of the code. The order matters because
 * the listener's address goes into the registration, the page and the exchange alike. The state
 * ties the browser's return to this attempt, and the verifier ties the exchange to the page that
 * was opened.
 */
import { createHash, randomBytes } from 'node:crypto'
import { isRecord } from '../../../../shared/base/isRecord.ts'
import type { MCPServerConfig } from '../../../../shared/mcp.ts'
import { platform } from '../../../platform/index.ts'
import { askUser } from '../decisions.ts'
import { listenForCode } from './callback.ts'
import { type AuthServerMetadata, discoverAuthorizationServer, isForeign } from './discovery.ts'
import { httpJson, tokenRequest } from './exchange.ts'
import { keepToken, type OAuthTokenRecord, parseGrant } from './store.ts'

const CALLBACK_TIMEOUT_MS = 5 * 60_000
/**
 * Limits the scopes asked for: of 20 that a server lists, the first 12 are requested.
 */
const MAX_SCOPES = 12
const QUOTED_REFUSAL = 200

/**
 * The success case leaves out both tokens and the client secret, so a caller can pass the result
 * on without them.
 */
export type OAuthFlowResult =
  | { ok: true; tokens: Omit<OAuthTokenRecord, 'accessToken' | 'refreshToken' | 'clientSecret'> }
  | { ok: false; error: string; detail?: string }

/** Signs the user in to a remote server, in the browser. Only ever begun by the user. */
export async function startOAuthFlow(server: MCPServerConfig): Promise<OAuthFlowResult> {
  const serverUrl = server.url?.trim() ?? ''
  const metadata = await discoverAuthorizationServer(serverUrl)
  if (!metadata)
    return {
      ok: false,
      error: `no OAuth authorization-server metadata at ${serverUrl} (RFC 8414 discovery failed)`,
    }
  // Asked before anything is opened or registered, so a refusal leaves nothing to undo.
  if (isForeign(metadata, serverUrl) && !(await allowsForeign(server, metadata)))
    return { ok: false, error: 'the sign-in was declined' }

  // The listener gets this value before the page carries it out, so it can tell an answer to this
  // attempt from any other.
  const state = randomBytes(16).toString('base64url')
  const { verifier, challenge } = pkce()
  // Some servers compare the whole address, with its port: it has to be known before we register.
  const callback = await listenForCode(state)
  // From here on the listener is open, and each way out, a thrown error included, passes through
  // the finally that closes it.
  try {
    const client = await registerClient(metadata, callback.redirectUri)
    if (!client)
      return {
        ok: false,
        error: 'server offers no dynamic client registration and none is configured',
        detail: `registration_endpoint: ${metadata.registrationEndpoint ?? 'absent'}`,
      }
    const { clientId } = client
    const { redirectUri } = callback
    const page = authorizationUrl(metadata, { clientId, redirectUri, challenge, state })
    // Without a browser nobody comes back.
    void platform()
      .openExternal(page)
      .then(({ ok }) => ok || callback.close(), callback.close)
    // Gives nothing when time runs out or the listener is closed early, as happens when the
    // browser can't be opened.
    const code = await callback.waitForCode(CALLBACK_TIMEOUT_MS)
    if (!code) return { ok: false, error: 'no authorization code received' }

    const fields = {
      grant_type: 'authorization_code',
      code,
      redirect_uri: redirectUri,
      client_id: clientId,
      code_verifier: verifier,
    }
    // A refusal by the server becomes a result below, but a request that gets no answer makes
    // httpJson throw, and the returned promise rejects.
    const answer = await httpJson(metadata.tokenEndpoint, tokenRequest(fields, client))
    const grant = parseGrant(answer)
    if (!grant)
      return {
        ok: false,
        error: `token exchange failed (HTTP ${answer.status})`,
        detail: answer.text.slice(0, QUOTED_REFUSAL),
      }
    const record = { ...grant, ...client, issuer: new URL(serverUrl).origin }
    keepToken(server.id, record)
    // Takes the secrets out of the copy that is returned; the stored record keeps them.
    const { accessToken, refreshToken, clientSecret, ...tokens } = record
    return { ok: true, tokens }
  } finally {
    callback.close()
  }
}

/** Whoever signs in elsewhere should know who gets the key. */
function allowsForeign(server: MCPServerConfig, { issuer = '' }: AuthServerMetadata): Promise<boolean> {
  const title = `Sign in at ${new URL(issuer).host} for "${server.name || server.id}"?`
  const message = `${new URL(server.url ?? '').host} will receive this access.`
  return new Promise((resolve) => {
    // Turns the callback into a promise. Whatever action is not accept counts as a refusal.
    askUser(server, { title, message, payload: { isSignIn: true } }, ({ action }) =>
      resolve(action === 'accept'),
    )
  })
}

/**
 * The page carries the challenge, a hash, and the verifier follows with the exchange, so a code
 * alone can't be redeemed. 48 random bytes give 64 base64url characters, within the 43 to 128 that
 * PKCE allows.
 */
function pkce(): { verifier: string; challenge: string } {
  const verifier = randomBytes(48).toString('base64url')
  return { verifier, challenge: createHash('sha256').update(verifier).digest('base64url') }
}

/** Makes us known as a program on the user's machine, anew for each sign-in. Null when the server wants nobody. */
async function registerClient({ registrationEndpoint }: AuthServerMetadata, redirectUri: string) {
  if (!registrationEndpoint) return null
  const body = JSON.stringify({
    client_name: 'Varova MCP',
    redirect_uris: [redirectUri],
    grant_types: ['authorization_code', 'refresh_token'],
    response_types: ['code'],
    token_endpoint_auth_method: 'none',
    application_type: 'native',
  })
  const headers = { 'content-type': 'application/json' }
  // A request that fails ends like a refusal, as null. Both 200 and 201 count as success.
  const answer = await httpJson(registrationEndpoint, { method: 'POST', headers, body }).catch(() => null)
  if (!answer || ![200, 201].includes(answer.status) || !isRecord(answer.json)) return null
  const { client_id: clientId, client_secret: clientSecret } = answer.json
  if (typeof clientId !== 'string') return null
  // We register without a secret, but a server may hand one out all the same. It is then kept, and
  // tokenRequest sends it as Basic authorization.
  return { clientId, ...(typeof clientSecret === 'string' && clientSecret && { clientSecret }) }
}

/**
 * Adds the request to whatever query the endpoint already has. Since set replaces values of the
 * same name, ?tenant=a&state=z keeps its tenant but gets our state. Without listed scopes the
 * parameter is left out altogether.
 */
function authorizationUrl(
  { authorizationEndpoint, scopesSupported = [] }: AuthServerMetadata,
  asked: { clientId: string; redirectUri: string; challenge: string; state: string },
): string {
  const url = new URL(authorizationEndpoint)
  const query = {
    response_type: 'code',
    client_id: asked.clientId,
    redirect_uri: asked.redirectUri,
    code_challenge: asked.challenge,
    code_challenge_method: 'S256',
    state: asked.state,
    ...(scopesSupported.length > 0 && { scope: scopesSupported.slice(0, MAX_SCOPES).join(' ') }),
  }
  for (const [name, value] of Object.entries(query)) url.searchParams.set(name, value)
  return url.href
}
