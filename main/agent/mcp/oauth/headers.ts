import { messageOf } from '../../../../shared/base/messageOf.ts'
import type { MCPServerConfig } from '../../../../shared/mcp.ts'
import { discoverAuthorizationServer } from './discovery.ts'
import { httpJson, tokenRequest } from './exchange.ts'
import { keepToken, type OAuthTokenRecord, parseGrant, tokenOf } from './store.ts'

/** A token that ends so soon may have ended when the request arrives. */
const REFRESH_MARGIN_MS = 30_000
const QUOTED_REFUSAL = 120

export interface OAuthHeaderResult {
  headers: { authorization?: string }
  status: 'none' | 'ok' | 'expired' | 'refresh-failed'
  detail?: string
}

/** The header that signs a request to a remote server, when the user has signed in there. Never fails. */
export async function mcpAuthHeaders({
  id,
  name,
  url,
}: MCPServerConfig): Promise<{ authorization?: string }> {
  try {
    const { headers, status, detail } = await authHeadersFor(id, url?.trim() ?? '')
    if (status === 'expired' || status === 'refresh-failed')
      console.warn(`[mcp-oauth] ${name}: ${status}${detail ? ` — ${detail}` : ''}`)
    return headers
  } catch {
    return {}
  }
}

/** Refreshes a token that is about to expire. */
export async function authHeadersFor(serverId: string, serverUrl: string): Promise<OAuthHeaderResult> {
  const record = tokenOf(serverId)
  // A server that has moved gets nothing that was meant for the old address.
  if (!record?.accessToken || !URL.canParse(serverUrl) || new URL(serverUrl).origin !== record.issuer)
    return { headers: {}, status: 'none' }
  if (record.expiresAt === undefined || record.expiresAt > Date.now() + REFRESH_MARGIN_MS)
    return bearer(record)
  if (!record.refreshToken)
    return { headers: {}, status: 'expired', detail: 'token expired and no refresh token' }
  return refreshed(serverId, serverUrl, record)
}

const bearer = ({ accessToken }: OAuthTokenRecord): OAuthHeaderResult => ({
  headers: { authorization: `Bearer ${accessToken}` },
  status: 'ok',
})

/** By the record that they renew. Many servers take a refresh token only once, so requests share its use. */
const refreshes = new WeakMap<OAuthTokenRecord, Promise<OAuthHeaderResult>>()

function refreshed(
  serverId: string,
  serverUrl: string,
  record: OAuthTokenRecord,
): Promise<OAuthHeaderResult> {
  const running = refreshes.get(record)
  if (running) return running
  const refresh = refreshToken(serverId, serverUrl, record)
    .catch((failure) => failed(messageOf(failure)))
    .finally(() => refreshes.delete(record))
  refreshes.set(record, refresh)
  return refresh
}

const failed = (detail: string): OAuthHeaderResult => ({ headers: {}, status: 'refresh-failed', detail })

async function refreshToken(
  serverId: string,
  serverUrl: string,
  record: OAuthTokenRecord,
): Promise<OAuthHeaderResult> {
  const server = await discoverAuthorizationServer(serverUrl)
  if (!server) return failed('authorization server unreachable for refresh')
  const { clientId = '', refreshToken = '' } = record
  const fields = { grant_type: 'refresh_token', refresh_token: refreshToken, client_id: clientId }
  const answer = await httpJson(server.tokenEndpoint, tokenRequest(fields, { ...record, clientId }))
  const grant = parseGrant(answer)
  if (!grant) return failed(`refresh returned HTTP ${answer.status}: ${answer.text.slice(0, QUOTED_REFUSAL)}`)
  const { expiresAt: _old, ...lasting } = record
  const { accessToken, expiresAt } = grant
  const renewed = {
    ...lasting,
    accessToken,
    refreshToken: grant.refreshToken ?? refreshToken,
    ...(expiresAt !== undefined && { expiresAt }),
  }
  // The user may have signed out, or in anew, meanwhile.
  if (tokenOf(serverId) === record) keepToken(serverId, renewed)
  return bearer(renewed)
}
