import { isRecord } from '../../../../shared/base/isRecord.ts'
import { assertSafeExternalUrl, assertSafeFetchTarget, httpJson } from './exchange.ts'

/** Where the users of a server sign in. */
export interface AuthServerMetadata {
  authorizationEndpoint: string
  tokenEndpoint: string
  issuer?: string
  registrationEndpoint?: string
  scopesSupported?: string[]
}

/** What a server says about signing in, or null when it says nothing that can be trusted. */
export async function discoverAuthorizationServer(serverUrl: string): Promise<AuthServerMetadata | null> {
  for (const address of documentsOf(serverUrl)) {
    const found = await metadataAt(address, serverUrl)
    if (found && (!isForeign(found, serverUrl) || (await isConfirmed(found)))) return found
  }
  return null
}

function documentsOf(address: string): string[] {
  if (!URL.canParse(address)) return []
  const { origin, pathname } = new URL(address)
  const document = `${origin}/.well-known/oauth-authorization-server`
  return pathname === '/' ? [document] : [document + pathname, document]
}

async function metadataAt(address: string, serverUrl: string): Promise<AuthServerMetadata | null> {
  try {
    const { status, json } = await httpJson(address)
    return status === 200 && isRecord(json) ? parseMetadata(json, new URL(serverUrl).origin) : null
  } catch {
    return null
  }
}

/** Throws for addresses that must not be used. */
function parseMetadata(document: Record<string, unknown>, ownOrigin: string): AuthServerMetadata | null {
  const { authorization_endpoint, token_endpoint, registration_endpoint, issuer, scopes_supported } = document
  if (typeof authorization_endpoint !== 'string' || typeof token_endpoint !== 'string') return null
  const authorization = assertSafeExternalUrl(authorization_endpoint)
  // The page on which the user types a password belongs to whom the document names.
  if (new URL(typeof issuer === 'string' ? issuer : ownOrigin).origin !== authorization.origin) return null
  return {
    authorizationEndpoint: authorization.href,
    tokenEndpoint: assertSafeFetchTarget(token_endpoint).href,
    ...(typeof issuer === 'string' && { issuer }),
    ...(typeof registration_endpoint === 'string' && {
      registrationEndpoint: assertSafeFetchTarget(registration_endpoint).href,
    }),
    ...(Array.isArray(scopes_supported) && { scopesSupported: scopes_supported.map(String) }),
  }
}

/** Whether the users of a server sign in with somebody else. */
export const isForeign = ({ issuer }: AuthServerMetadata, serverUrl: string): boolean =>
  issuer !== undefined && new URL(issuer).host !== new URL(serverUrl).host

/**
 * Whether the issuer itself names the same addresses. Else a server could send its users to a service that they trust,
 * and have the code sent to somebody else.
 */
async function isConfirmed(claimed: AuthServerMetadata): Promise<boolean> {
  const { issuer = '' } = claimed
  for (const address of documentsOf(issuer)) {
    const own = await metadataAt(address, issuer)
    if (own) return ENDPOINTS.every((endpoint) => own[endpoint] === claimed[endpoint])
  }
  return false
}

const ENDPOINTS = ['authorizationEndpoint', 'tokenEndpoint', 'registrationEndpoint'] as const
