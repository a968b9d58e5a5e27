/*
 * Checks how the facts on a server card are put together from three sources: its config, the
 * status from when it was last asked, and the health reported for it. The helpers build a status
 * and a health snapshot with differing tool counts, so a result shows which source it came from.
 */
import { expect, test } from 'vitest'
import type { McpHealthSnapshot, McpServerStatus } from '../../../../shared/mcp.ts'
import { serverFacts, totalsOf } from './card.ts'

const server = { id: 's', name: 'S', enabled: true }
/**
 * Counts 3 tools where the health below counts 4.
 */
const status = (state: McpServerStatus['state'], more: Partial<McpServerStatus> = {}): McpServerStatus => ({
  ...{ id: 's', name: 'S', toolCount: 3, resourceCount: 1, promptCount: 0, lastCheckedAt: 5 },
  ...more,
  state,
})
const health = (
  now: McpHealthSnapshot['status'],
  more: Partial<McpHealthSnapshot> = {},
): McpHealthSnapshot => ({
  ...{ id: 's', name: 'S', toolCount: 4, restarts: 0 },
  ...more,
  status: now,
})
/**
 * Called without arguments, it describes a server about which nothing is known.
 */
const facts = (status?: McpServerStatus, health?: McpHealthSnapshot, isHeldBack = false) =>
  serverFacts({ server, status, health, isHeldBack })

// Each row gives a status, a health and the facts that must at least be present. With the status
// connected but the health down, the server is lost and keeps the status's 3 tools. In the last
// row a count of 0 on a failed server becomes null, meaning unknown and not none.
test.each([
  ['nobody has asked it', undefined, undefined, { state: 'disconnected', resources: null }],
  ['only its health is known', undefined, health('up'), { state: 'connected', tools: 4, resources: null }],
  ['it does not answer yet', undefined, health('starting'), { state: 'connecting', isReachable: false }],
  [
    'its health knows why it fails',
    undefined,
    health('down', { lastError: 'no such file' }),
    { state: 'error', error: 'no such file' },
  ],
  ['it is back since it was asked', status('error'), health('up'), { state: 'error', isReachable: true }],
  ['it is gone since it was asked', status('connected'), health('down'), { isLost: true, tools: 3 }],
  ['it was off when all were asked', status('disabled'), health('up'), { state: 'connected' }],
  [
    'there is no health of it',
    status('error', { error: 'HTTP 500', toolCount: 0 }),
    undefined,
    { healthKey: 'mcp.hstatus.down', error: 'HTTP 500', tools: null },
  ],
])('a server of which %s', (_, status, health, expected) => {
  expect(facts(status, health)).toMatchObject(expected)
})

// The config outranks a status that still says connected.
test('a server that is switched off says so at once, whatever it has answered before', () => {
  const off = { ...server, enabled: false }
  const told = serverFacts({ server: off, status: status('connected'), isHeldBack: false })
  expect(told).toMatchObject({ state: 'disabled', isEnabled: false })
})

// The held server brings 4 tools, the count of its health and not the 3 of its status. The unknown
// one is counted as a server but adds neither a connection nor tools, so the sum stays 4.
test('a server that is held back is still counted as connected', () => {
  const held = facts(status('connected'), health('up'), true)
  expect(held.isQuarantined).toBe(true)
  expect(totalsOf([held, facts()])).toEqual({ servers: 2, connected: 1, tools: 4 })
})
