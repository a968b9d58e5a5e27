import type { MCPServerConfig } from '../../../../shared/mcp.ts'

/** What a server has told of itself. */
export interface SessionInfo {
  protocolVersion: string
  serverInfo: { name?: string; version?: string }
  capabilities?: Record<string, unknown>
}

/** One connection to one server, whatever carries it. The pool starts it and ends it. */
export interface McpClient {
  /** Absent before the handshake. */
  sessionInfo?: SessionInfo | undefined
  /** Set by the pool, which wants to know when the connection ends by itself. */
  onClosed?: ((reason: Error) => void) | undefined
  start(): Promise<void>
  /** The result of one request. Fails with `McpTransportError`, or with `McpAnswerError` when the server refuses. */
  call(method: string, params: object, timeoutMs: number): Promise<unknown>
  /** Ends the connection, and resolves once nothing is left of it. */
  kill(): Promise<void>
  /** Whether it can still be used. Asked before every use, so it looks at nothing outside. */
  alive(): boolean
  stderrTail?(): string
}

/** The connection has failed, not the work that was asked for. */
export class McpTransportError extends Error {
  override name = 'McpTransportError'
  /** Whether a fresh connection may try the same request again. */
  readonly retryable: boolean
  /** Of a remote server's answer. */
  readonly status: number | undefined

  constructor(message: string, { retryable = true, status }: { retryable?: boolean; status?: number } = {}) {
    super(message)
    this.retryable = retryable
    this.status = status
  }
}

export const isRetryableTransportError = (error: unknown): boolean =>
  error instanceof McpTransportError && error.retryable

/** What the server itself has answered: it lives, and its words say what is wrong. */
export class McpAnswerError extends Error {
  override name = 'McpAnswerError'
}

/** A call that may have reached the server may have done its work: it is never sent again. */
export function sentOnce(method: string, failure: unknown): unknown {
  if (method !== 'tools/call' || !isRetryableTransportError(failure)) return failure
  const { message, status } = failure as McpTransportError
  return new McpTransportError(message, { retryable: false, ...(status !== undefined && { status }) })
}

/** How messages name a server: `"Files" (stdio)`. */
export const describe = ({ name, id, transport }: MCPServerConfig): string =>
  `"${name || id}" (${transport ?? 'stdio'})`

/** Reached by its address. Every other server is a program that we start. */
export const isRemote = ({ transport }: MCPServerConfig): boolean =>
  transport === 'http' || transport === 'sse'

const timeout = (ofServer: unknown, usual: number): number =>
  typeof ofServer === 'number' && Number.isFinite(ofServer) && ofServer >= 1000 ? ofServer : usual

/** For the first words with a server: a package runner may have to fetch it first. */
export const startupTimeoutMs = ({ timeoutMs }: MCPServerConfig): number => timeout(timeoutMs, 120_000)
/** For lists, and for reading what they name. */
export const probeTimeoutMs = ({ timeoutMs }: MCPServerConfig): number => timeout(timeoutMs, 30_000)
export const callTimeoutMs = ({ timeoutMs }: MCPServerConfig): number => timeout(timeoutMs, 300_000)

/** The longest message that is read from a server. */
export const MAX_MESSAGE_BYTES = 16 * 1024 * 1024
