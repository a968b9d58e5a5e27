import { isRecord } from '../../../../shared/base/isRecord.ts'
import { messageOf } from '../../../../shared/base/messageOf.ts'
import type { MCPServerConfig } from '../../../../shared/mcp.ts'
import { describe, McpTransportError, type SessionInfo } from './contract.ts'

const KNOWN_VERSIONS = ['2025-11-25', '2025-06-18', '2025-03-26', '2024-11-05']
/** Offered in turn. */
const HANDSHAKE_VERSIONS = ['2025-11-25', '2025-06-18', '2024-11-05']
const OLDEST_VERSION = '2024-11-05'

/** As servers know this client; some treat clients by name and version. */
const CLIENT_INFO = { name: 'Varova', version: '3.1.0' }

/**
 * Agrees with a server on a revision of the protocol, over a connection that is open.
 * @param initialize sends one `initialize` request with these parameters
 */
export async function initializeWithFallback(
  server: MCPServerConfig,
  initialize: (params: object) => Promise<unknown>,
): Promise<SessionInfo> {
  for (const [at, protocolVersion] of HANDSHAKE_VERSIONS.entries()) {
    try {
      return parseSessionInfo(
        await initialize({ protocolVersion, capabilities: {}, clientInfo: CLIENT_INFO }),
      )
    } catch (failure) {
      const next = HANDSHAKE_VERSIONS[at + 1]
      if (!next || !isProtocolRejection(failure)) throw failure
      console.warn(`[mcp] ${describe(server)} rejected protocol ${protocolVersion}; trying ${next}`)
    }
  }
  throw new Error('no protocol version to offer')
}

const REJECTION =
  /protocol.{0,20}version|unsupported.{0,20}version|version.{0,20}not.{0,10}supported|invalid.{0,20}version/is

/** A remote server may refuse by its status. A connection that has failed has refused nothing, whatever it quotes. */
function isProtocolRejection(failure: unknown): boolean {
  if (failure instanceof McpTransportError && failure.status === undefined) return false
  return REJECTION.test(messageOf(failure))
}

function parseSessionInfo(result: unknown): SessionInfo {
  const { protocolVersion, serverInfo, capabilities } = isRecord(result) ? result : {}
  const { name, version } = isRecord(serverInfo) ? serverInfo : {}
  if (typeof protocolVersion === 'string' && !KNOWN_VERSIONS.includes(protocolVersion))
    console.warn(`[mcp] server answered with unrecognized protocolVersion "${protocolVersion}" — continuing`)
  return {
    protocolVersion: typeof protocolVersion === 'string' ? protocolVersion : OLDEST_VERSION,
    serverInfo: {
      ...(typeof name === 'string' && { name }),
      ...(typeof version === 'string' && { version }),
    },
    ...(isRecord(capabilities) && { capabilities }),
  }
}
