import { join } from 'node:path'
import { isRecord } from '../../../../shared/base/isRecord.ts'
import { platform } from '../../../platform/index.ts'
import { jsonStore } from '../../../services/files/jsonStore.ts'
import { logLine } from '../../../services/log/log.ts'
import { CLEAR, decryptSecret, encryptSecret } from '../../../services/settings/secretCodec.ts'

/** What signing in to a server has brought. */
export interface OAuthTokenRecord {
  accessToken: string
  refreshToken?: string
  /** Absent when the server gave no lifetime. */
  expiresAt?: number
  scope?: string
  tokenType?: string
  clientId: string
  clientSecret?: string
  /** The origin for which the user has signed in. The token goes nowhere else. */
  issuer?: string
}

const SECRETS = ['accessToken', 'refreshToken', 'clientSecret'] as const

/** By server. Secrets are encrypted. */
const file = jsonStore<Record<string, unknown>>(
  () => join(platform().paths.userData(), 'mcp-oauth.json'),
  (raw) => (isRecord(raw) ? raw : null),
  () => ({}),
)

let tokens: Map<string, OAuthTokenRecord> | undefined

function loadOAuthStore(): Map<string, OAuthTokenRecord> {
  tokens ??= new Map(
    Object.entries(file.read()).flatMap(([id, record]) => (isRecord(record) ? [[id, decoded(record)]] : [])),
  )
  return tokens
}

export const tokenOf = (serverId: string): OAuthTokenRecord | undefined => loadOAuthStore().get(serverId)

/** Keeps a server's token, or forgets it. What can't be encrypted lives in memory alone. */
export function keepToken(serverId: string, record: OAuthTokenRecord | undefined): void {
  const store = loadOAuthStore()
  if (record) store.set(serverId, record)
  else store.delete(serverId)
  try {
    file.change((stored) => {
      const { [serverId]: _old, ...others } = stored
      const kept = record && encoded(record)
      return kept ? { ...others, [serverId]: kept } : others
    })
  } catch (error) {
    logLine('warn', 'mcp', `the sign-in could not be stored: ${error}`)
  }
}

const decoded = (record: Record<string, unknown>): OAuthTokenRecord => mapSecrets(record, decryptSecret)

function encoded(record: OAuthTokenRecord): OAuthTokenRecord | null {
  let isSafe = true
  const stored = mapSecrets({ ...record }, (secret) => {
    const encrypted = encryptSecret(CLEAR + secret)
    isSafe &&= encrypted !== null
    return encrypted ?? ''
  })
  return isSafe ? stored : null
}

function mapSecrets(record: Record<string, unknown>, replace: (secret: string) => string): OAuthTokenRecord {
  const copy = { ...record }
  for (const name of SECRETS) if (typeof copy[name] === 'string') copy[name] = replace(copy[name])
  return copy as unknown as OAuthTokenRecord
}

export interface OAuthStatusView {
  /** Also with a token that has expired. */
  signedIn: boolean
  scope?: string
  expiresAt?: number
  issuer?: string
}

export function oauthStatusFor(serverId: string): OAuthStatusView | null {
  const record = tokenOf(serverId)
  if (!record) return null
  const { accessToken, scope, expiresAt, issuer } = record
  return {
    signedIn: Boolean(accessToken),
    ...(scope !== undefined && { scope }),
    ...(expiresAt !== undefined && { expiresAt }),
    ...(issuer !== undefined && { issuer }),
  }
}

/** The next request goes without the token. */
export function clearOAuth(serverId: string): { ok: true } {
  keepToken(serverId, undefined)
  return { ok: true }
}

/** What a token endpoint has granted, or null when that is no token. */
export function parseGrant({ status, json }: { status: number; json: unknown }) {
  if (status !== 200 || !isRecord(json) || typeof json.access_token !== 'string') return null
  const { access_token, refresh_token, expires_in, scope, token_type } = json
  return {
    accessToken: access_token,
    ...(typeof refresh_token === 'string' && { refreshToken: refresh_token }),
    ...(typeof expires_in === 'number' && { expiresAt: Date.now() + expires_in * 1000 }),
    ...(typeof scope === 'string' && { scope }),
    ...(typeof token_type === 'string' && { tokenType: token_type }),
  }
}
