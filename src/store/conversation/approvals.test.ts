/*
 * Drives approval requests through the store as the page does: `receive` brings the events in, and
 * `decideApproval` answers the request on show. The assertions look at two ends, the calls that
 * reached the fake bridge and the card and diff left in the store. Both decision calls succeed by
 * default, so a test that needs a failure replaces the member itself.
 */
import { beforeEach, expect, test } from 'vitest'
import type { ApprovalRequestEvent } from '../../../shared/run/events.ts'
import type { PermissionDecisionAction } from '../../../shared/run/vocabulary.ts'
import { openConversation, receive } from '../../../test/support/page/conversation.ts'
import { fakeBridge } from '../../../test/support/page/fakeBridge.ts'
import { useAppStore } from '../appStore.ts'

const store = useAppStore.getState
const request = (requestId: string, more: Partial<ApprovalRequestEvent> = {}): ApprovalRequestEvent => ({
  type: 'approval_request',
  requestId,
  kind: 'command',
  title: requestId,
  detail: '',
  payload: {},
  ...more,
})
const write = request('w', { kind: 'write', payload: { path: 'a.ts', oldText: '1', newText: '2' } })
/**
 * What the store derives from `write`. The `approvalRequestId` marks the diff as belonging to the
 * request, so it goes when the request goes.
 */
const diff = { title: 'w', path: 'a.ts', oldText: '1', newText: '2', approvalRequestId: 'w' }

beforeEach(() => {
  openConversation()
  fakeBridge.answer({ agentApproval: () => undefined, mcpElicitDecision: () => ({ ok: true }) })
})

test.each<[PermissionDecisionAction, string | undefined, Partial<ApprovalRequestEvent>, string | undefined]>([
  // Without a typed scope the engine keeps what the card has shown.
  ['always', undefined, { payload: { command: 'git status', scope: 'git status' } }, undefined],
  ['always', ' git push ', { payload: { command: 'git push origin' } }, 'git push'],
  ['always', undefined, { kind: 'delete', payload: { path: 'x' } }, undefined],
])('"%s" with %j on %j is remembered for %j', async (action, text, event, value) => {
  receive(request('r', event))
  await store().decideApproval(action, text)
  // Only typed text becomes a value, trimmed: ' git push ' is sent as 'git push'. The first case
  // has a scope in its payload, and still no value is expected.
  expect(fakeBridge.calls('agentApproval')).toEqual([[{ requestId: 'r', action, ...(value && { value }) }]])
  expect(store().pendingApproval).toBe(null)
})

test.each<[PermissionDecisionAction, string, unknown[]]>([
  ['answer', ' yes ', ['accept', { text: 'yes' }]],
  ['answer', ' ', ['cancel']],
  ['never', '', ['decline']],
  ['allow', '', ['accept']],
])('"%s" with %j answers the question of an MCP server', async (action, text, expected) => {
  receive(request('r', { kind: 'mcp_elicitation' }))
  await store().decideApproval(action, text)
  expect(fakeBridge.calls('mcpElicitDecision')).toEqual([['r', ...expected]])
})

test('of a file that a program makes the detail is on show: there is nothing to compare', () => {
  const detail = 'report.pdf\nformat: pdf · 5321 bytes'
  // The payload still has a path and both texts, so `isMade` alone is what keeps the diff away.
  receive(request('w', { ...write, detail, payload: { ...write.payload, isMade: true } }))
  expect(store()).toMatchObject({ pendingApproval: { detail }, diffView: null })
})

test('of several requests the newest is on show, and each gets its answer', async () => {
  receive(write, request('c'))
  expect(store()).toMatchObject({ pendingApproval: { requestId: 'c' }, diffView: null })
  await store().decideApproval('deny')
  expect(store()).toMatchObject({ pendingApproval: { requestId: 'w' }, diffView: diff })
  await store().decideApproval('allow')
  expect(store()).toMatchObject({ pendingApproval: null, diffView: null })
  expect(fakeBridge.calls('agentApproval').map(([answer]) => answer)).toEqual([
    { requestId: 'c', action: 'deny' },
    { requestId: 'w', action: 'allow' },
  ])
})

test('a request that comes while the answer to another is on its way stays', async () => {
  receive(request('a'))
  // Not awaited on purpose: 'a' is already picked as the request to answer, and `write` arrives
  // before that answer is back. Removing whatever is newest afterwards would take away the wrong
  // one.
  const deciding = store().decideApproval('allow')
  receive(write)
  await deciding
  expect(store()).toMatchObject({ pendingApproval: { requestId: 'w' }, diffView: diff })
  await store().decideApproval('allow')
  expect(store().pendingApproval).toBe(null)
})

test('a decision that cannot be sent closes the card and says so; a diff of the user stays', async () => {
  fakeBridge.answer({ agentApproval: undefined })
  // Without an `approvalRequestId` the diff counts as opened by the user, so closing the card must
  // leave it alone.
  const own = { title: 'x', path: 'x', oldText: '', newText: '' }
  useAppStore.setState({ diffView: own })
  receive(request('a'))
  await store().decideApproval('allow')
  expect(store()).toMatchObject({ pendingApproval: null, diffView: own })
  expect(store().notice).toBe('Could not send the decision — the card was closed locally.')
})

test.each<[string, () => unknown]>([
  ['stopped by the user', () => store().abortAgent()],
  ['over', () => receive({ type: 'turn_end' })],
])('a run that is %s takes its requests along, but not that of an MCP server', async (_, end) => {
  // `write` comes last, so its diff is on show when the run ends. Afterwards 'm' is the newest
  // left, and as it has no diff of its own, the one tied to 'w' has to go.
  receive(request('m', { kind: 'mcp_elicitation' }), write)
  await end()
  expect(store()).toMatchObject({ pendingApproval: { requestId: 'm' }, diffView: null })
})
