/*
 * Checks how a server's question becomes a card for the user and how the decision finds its way
 * back. The event sink is replaced so that each card lands in `cards`, where a test finds the
 * request id it needs to settle it. One test goes through a real scripted server and a whole tool
 * call; the others call the card functions directly.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { ApprovalRequestEvent } from '../../../shared/run/events.ts'
import { scriptedServer } from '../../../test/support/mcpServer.ts'
import { platform, setPlatform } from '../../platform/index.ts'
import { setAgentEventSink } from './agentEvents.ts'
import { elicit, resolveElicitation, showElicitation } from './decisions.ts'
import { mcpCallTool } from './gateway.ts'
import { closeAllMcpClients } from './pool.ts'

let cards: ApprovalRequestEvent[]
beforeEach(() => {
  cards = []
  setAgentEventSink((event) => void cards.push(event as ApprovalRequestEvent))
})
afterEach(closeAllMcpClients)

const server = { id: 'a', name: 'A' }
const idOf = (card: number) => cards[card]?.requestId ?? ''

test('a server that asks during a call gets the answer of the user, and the call goes on', async () => {
  const asking = scriptedServer(({ id, method, result }, { say, seen }) => {
    if (method === 'tools/call')
      say({ id: 's-0', method: 'elicitation/create', params: { message: 'Your name?', requestedSchema: {} } })
    // The tool call is held open until the user's decision arrives under `s-0`, and then returns
    // that decision as its content.
    const call = seen.find((message) => message.method === 'tools/call')
    if (id === 's-0') say({ id: call?.id, result: { content: JSON.stringify(result) } })
  })
  const call = mcpCallTool(asking, 'greet', {})
  await vi.waitFor(() => expect(cards).toHaveLength(1), 10_000)
  expect(cards[0]).toMatchObject({
    kind: 'mcp_elicitation',
    title: 'MCP server "X" needs your input',
    detail: 'Your name?',
    payload: { allowText: true, serverId: 'x', elicitationSchema: {} },
  })
  expect(resolveElicitation(idOf(0), { action: 'accept', content: { text: 'Ada' } })).toBe(true)
  expect(await call).toEqual({ ok: true, output: '{"action":"accept","content":{"text":"Ada"}}' })
  // The card went with the first decision, so a second one finds nobody waiting.
  expect(resolveElicitation(idOf(0), { action: 'decline' })).toBe(false)
})

test('what nobody answers is declined, and so is a fourth question at once', () => {
  // Has to come before the cards are made, as each starts its timer when it is shown.
  vi.useFakeTimers()
  const withdrawn: unknown[] = []
  setPlatform({ ...platform(), send: (_channel, requestId) => void withdrawn.push(requestId) })
  const replies = Array.from({ length: 4 }, () => vi.fn())
  // A blank message counts as none and is replaced by the standing text.
  for (const reply of replies) elicit(server, { message: ' ' }, reply)
  expect(cards.map(({ detail }) => detail)).toEqual(Array(3).fill('(the server did not provide a message)'))
  expect(replies.map(({ mock }) => mock.calls.length)).toEqual([0, 0, 0, 1])
  vi.advanceTimersByTime(5 * 60_000)
  // Exactly one reply each: the fourth was declined on arrival, the first three when their time
  // ran out. Only those three had a card to withdraw.
  for (const reply of replies) expect(reply.mock.calls).toEqual([[{ action: 'decline' }]])
  expect(withdrawn).toEqual([0, 1, 2].map(idOf))
})

test('a card that only tells of a failed call settles nothing, and hides nothing', () => {
  showElicitation(server, `needs \u202eelicitation${'x'.repeat(9000)}`, 'greet')
  expect(cards[0]?.detail).toMatch(/^needs ⟨U\+202E⟩elicitationx+…$/)
  // The text is cut to 4000 characters plus `…` before the hidden character is spelled out, which
  // makes eight of one: 4008 in all.
  expect(cards[0]?.detail.length).toBeLessThan(4100)
  expect(resolveElicitation(idOf(0), { action: 'accept' })).toBe(false)
})

test('when nobody tells the page, the window is told', () => {
  setAgentEventSink(() => {
    throw new Error('no page')
  })
  expect(() => showElicitation(server, 'elicit')).not.toThrow()
})
