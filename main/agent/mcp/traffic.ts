import { isRecord } from '../../../shared/base/isRecord.ts'
import type { MCPServerConfig } from '../../../shared/mcp.ts'
import { elicit } from './decisions.ts'

/*
 * What servers say unasked, over every transport.
 */

/** The last that a running call has told of itself. */
interface Progress {
  message?: string
  progress?: number | string
  total?: number
}

/** By the token that went out with the call; what names another is for nobody. */
const progressByToken = new Map<string, Progress>()

export const expectProgress = (token: string): void => void progressByToken.set(token, {})
export const forgetProgress = (token: string): void => void progressByToken.delete(token)

/** How far a call has come: `Indexing (3/10)`; empty when nobody has said. */
export function progressText(token: string): string {
  const { message, progress, total } = progressByToken.get(token) ?? {}
  const ratio = progress === undefined ? '' : total === undefined ? `${progress}` : `${progress}/${total}`
  return message !== undefined && ratio ? `${message} (${ratio})` : (message ?? ratio)
}

function noteProgress(params: unknown): void {
  const { progressToken, message, progress, total } = isRecord(params) ? params : {}
  const token = String(progressToken)
  if (!progressByToken.has(token)) return
  progressByToken.set(token, {
    ...(typeof message === 'string' && { message }),
    ...((typeof progress === 'number' || typeof progress === 'string') && { progress }),
    ...(typeof total === 'number' && { total }),
  })
}

let listChanged: (serverId: string) => void = () => {}

/** Whoever lists a server's tools anew when they have changed. */
export function onListChanged(listener: (serverId: string) => void): void {
  listChanged = listener
}

const NOTICES: Record<string, (serverId: string, params: unknown) => void> = {
  'notifications/progress': (_serverId, params) => noteProgress(params),
  'notifications/tools/list_changed': (serverId) => listChanged(serverId),
}

/** Takes one notice of a server. Never fails. */
export function dispatchServerNotification(serverId: string, method: string, params: unknown): void {
  if (Object.hasOwn(NOTICES, method)) NOTICES[method]?.(serverId, params)
}

type Requests = Record<
  string,
  (server: MCPServerConfig, params: unknown, reply: (result: object) => void) => void
>
const REQUESTS: Requests = { 'elicitation/create': elicit }

/** Takes a server's request, which is answered later. False for a method that nobody here knows. */
export function dispatchServerRequest(
  server: MCPServerConfig,
  method: string,
  params: unknown,
  reply: (result: object) => void,
): boolean {
  if (!Object.hasOwn(REQUESTS, method)) return false
  REQUESTS[method]?.(server, params, reply)
  return true
}
