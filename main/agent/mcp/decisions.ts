import { randomUUID } from 'node:crypto'
import { isRecord } from '../../../shared/base/isRecord.ts'
import { visibleText } from '../../../shared/base/visibleText.ts'
import type { MCPServerConfig } from '../../../shared/mcp.ts'
import { emitAgentEvent, withdrawRequest } from './agentEvents.ts'

/*
 * What servers want to know of the user: one card each, answered in the chat, whether an agent runs or not.
 */

const PATIENCE_MS = 5 * 60_000
/** A server can't bury the conversation under its questions. */
const MAX_CARDS = 3
const MAX_TEXT = 4000

export interface Decision {
  action: 'accept' | 'decline' | 'cancel'
  content?: Record<string, unknown>
}

interface Card {
  serverId: string
  timer: NodeJS.Timeout
  /** Absent on a card that only tells something. */
  answer?: ((decision: Decision) => void) | undefined
}

const waiting = new Map<string, Card>()

interface Question {
  title: string
  message: string
  /** Our own words below the message, already fit to be shown. */
  attached?: string
  payload?: { toolName?: string; elicitationSchema?: unknown; isReview?: boolean; isSignIn?: boolean }
}

/** Shows a card. What nobody answers within five minutes is declined, and its card goes. */
export function askUser(server: MCPServerConfig, question: Question, answer?: Card['answer']): void {
  const { title, message, attached, payload } = question
  const requestId = randomUUID()
  const lapse = () => {
    if (resolveElicitation(requestId, { action: 'decline' })) withdrawRequest(requestId)
  }
  const timer = setTimeout(lapse, PATIENCE_MS).unref()
  waiting.set(requestId, { serverId: server.id, timer, answer })
  const text = visibleText(message.length > MAX_TEXT ? `${message.slice(0, MAX_TEXT)}…` : message)
  const detail = attached ? `${text}\n\n${attached}` : text
  emitAgentEvent({
    type: 'approval_request',
    requestId,
    kind: 'mcp_elicitation',
    title: visibleText(title),
    detail,
    payload: { ...payload, serverId: server.id, elicitationMessage: detail, allowText: true },
  })
}

/** Settles a card, once. False when nobody waits for an answer to it. */
export function resolveElicitation(requestId: string, decision: Decision): boolean {
  const card = waiting.get(requestId)
  if (!card) return false
  waiting.delete(requestId)
  clearTimeout(card.timer)
  card.answer?.(decision)
  return card.answer !== undefined
}

/** Passes a server's question on to the user, and the answer back. */
export function elicit(server: MCPServerConfig, params: unknown, reply: (result: object) => void): void {
  const { message, requestedSchema } = isRecord(params) ? params : {}
  if (hasManyCards(server)) {
    reply({ action: 'decline' })
    return
  }
  askUser(
    server,
    {
      title: inputTitle(server),
      message:
        typeof message === 'string' && message.trim() ? message : '(the server did not provide a message)',
      ...(requestedSchema !== undefined && { payload: { elicitationSchema: requestedSchema } }),
    },
    reply,
  )
}

/** Tells the user that a call has failed because its server wanted to ask something. */
export function showElicitation(server: MCPServerConfig, message: string, tool?: string): void {
  if (hasManyCards(server)) return
  askUser(server, { title: inputTitle(server), message, ...(tool && { payload: { toolName: tool } }) })
}

const inputTitle = ({ name, id }: MCPServerConfig): string => `MCP server "${name || id}" needs your input`

const hasManyCards = ({ id }: MCPServerConfig): boolean =>
  [...waiting.values()].filter(({ serverId }) => serverId === id).length >= MAX_CARDS
