import { isRecord } from '../../../../shared/base/isRecord.ts'
import type { MCPServerConfig } from '../../../../shared/mcp.ts'
import type { PendingRequests } from '../../rpc/pending.ts'
import { dispatchServerNotification, dispatchServerRequest } from '../traffic.ts'
import { McpAnswerError } from './contract.ts'

/** What a message from a server meets, whatever carried it. */
export interface Conversation {
  server: MCPServerConfig
  pending: PendingRequests
  /** Sends a message that nobody waits for. Never fails. */
  post(message: object): void
}

/** Does what one message from a server asks for. */
export function takeMessage(message: Record<string, unknown>, conversation: Conversation): void {
  const { server, pending } = conversation
  const { id, method, params, result, error } = message
  if (typeof method === 'string') {
    if (id === undefined || id === null) dispatchServerNotification(server.id, method, params)
    // Whatever kind of id a server uses, it gets it back as it came.
    else answerServer(id, method, params, conversation)
  } else if (typeof id === 'number') {
    if (error) pending.reject(id, new McpAnswerError(refusalOf(error)))
    else pending.resolve(id, result)
  }
}

const refusalOf = (error: unknown): string =>
  (isRecord(error) && typeof error.message === 'string' && error.message) || 'request failed'

function answerServer(id: unknown, method: string, params: unknown, { server, post }: Conversation): void {
  const reply = (result: object) => post({ jsonrpc: '2.0', id, result })
  if (method === 'ping') reply({})
  else if (!dispatchServerRequest(server, method, params, reply)) {
    const message = `Method "${method}" not supported by the Varova MCP client.`
    post({ jsonrpc: '2.0', id, error: { code: -32601, message } })
  }
}

export const request = (id: number, method: string, params: object) => ({
  jsonrpc: '2.0',
  id,
  method,
  params,
})
export const notice = (method: string, params?: object) => ({
  jsonrpc: '2.0',
  method,
  ...(params && { params }),
})

/** Tells a server that nobody waits for this answer any more. */
export const cancelledNotice = (requestId: number, reason: string) =>
  notice('notifications/cancelled', { requestId, reason })

/** The messages in a text: one or a batch, with whatever a server has printed around them. */
export function parseMessages(text: string): Record<string, unknown>[] {
  const whole = recordsIn(text)
  if (whole.length > 0) return whole
  const start = text.search(/[[{]/)
  const end = Math.max(text.lastIndexOf(']'), text.lastIndexOf('}'))
  return start >= 0 && end > start ? recordsIn(text.slice(start, end + 1)) : []
}

function recordsIn(text: string): Record<string, unknown>[] {
  try {
    const value: unknown = JSON.parse(text)
    return (Array.isArray(value) ? value : [value]).filter(isRecord)
  } catch {
    return []
  }
}
