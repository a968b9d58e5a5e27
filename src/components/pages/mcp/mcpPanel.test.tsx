/*
 * Renders the whole panel against a fake bridge and checks what the user sees and what gets
 * stored. Most tests call start first, which fills the app store and gives the bridge answers that
 * read from one shared object. A test can change that object or replace single answers midway, and
 * the panel picks this up at its next read. The last cases check the size text of binary resources
 * directly.
 */
import { fireEvent, render, screen, waitFor, within } from '@testing-library/react'
import { expect, test, vi } from 'vitest'
import type { MCPServerConfig, McpDecisions, McpInspectedTool } from '../../../../shared/mcp.ts'
import { fakeBridge } from '../../../../test/support/page/fakeBridge.ts'
import { useAppStore } from '../../../store/appStore.ts'
import { binaryFacts } from './inspect/CapabilitySection.tsx'
import { MCPPanel } from './MCPPanel.tsx'

const NOTHING: McpDecisions = { autoQuarantine: false, quarantined: [], approvals: {}, disabledTools: {} }

/** A main half with these servers, all of them up, that stores what it is sent. */
function start(servers: MCPServerConfig[], tools: Partial<McpInspectedTool>[] = []) {
  // The answers below look into this object at each call, so replacing its servers or decisions
  // changes what the panel reads next.
  const stored = { servers, decisions: NOTHING }
  // The panel takes its servers from the settings in the store, so they have to be there before it
  // is rendered.
  useAppStore.setState((s) => ({ settings: { ...s.settings, mcpServers: servers }, settingsLoaded: true }))
  fakeBridge.answer({
    // One of them never answers.
    mcpServersGet: () => new Promise(() => {}),
    // Each server reports two tools, which is where the total of 4 for two servers comes from.
    mcpHealthGet: () =>
      stored.servers.map(({ id, name }) => ({ id, name, status: 'up', toolCount: 2, restarts: 0 })),
    mcpV2SettingsGet: () => stored.decisions,
    getSettings: () => ({ mcpServers: stored.servers }),
    // Merged by id, so fields that a save leaves out keep their stored value.
    mcpServerSave(server) {
      stored.servers = stored.servers.map((one) => (one.id === server.id ? { ...one, ...server } : one))
      return { ok: true }
    },
    mcpToolsExtended: () => ({ ok: true, quarantined: false, tools }),
    mcpResources: () => [],
    mcpPrompts: () => [],
  })
  return stored
}

/**
 * Whatever is passed in more wins over the defaults.
 */
const server = (id: string, more: Partial<MCPServerConfig> = {}) => ({
  ...{ id, name: id, command: 'npx', args: ['-y', id], enabled: true },
  ...more,
})

// The cards come from the settings, and their state and tool counts from the health answer, so
// neither waits for the call that hangs.
test('the cards are there although one server never answers', async () => {
  start([server('one'), server('two')])
  render(<MCPPanel />)
  expect(screen.getAllByRole('switch', { name: /^(one|two)$/ })).toHaveLength(2)
  await waitFor(() => expect(screen.getAllByText('Connected')).toHaveLength(2))
  expect(screen.getByText('4 tools from 2 servers')).toBeTruthy()
})

// No answers are set up here, so the reads fail. An empty list must then not pass for a fact.
test('a page that can read nothing says why, and not that there is nothing', async () => {
  render(<MCPPanel />)
  expect((await screen.findByRole('alert')).textContent).toContain('Refresh')
  expect(screen.queryByText(/No MCP servers yet/)).toBeNull()
})

test('lists that were typed just before the page is left are stored, each name once', async () => {
  const stored = start([server('one', { env: { KEY: 'sk-…' }, enabled: false }), server('two')])
  const { unmount } = render(<MCPPanel />)
  const [allow] = screen.getAllByLabelText('Allow')
  // Splitting at the commas gives a, b, a blank and a again. Trimming, dropping the blank and
  // removing the repeat leave a and b.
  fireEvent.change(allow as HTMLElement, { target: { value: 'a, b,,a ' } })
  // The pause after typing is still running, so it is the unmount that stores the lists.
  expect(fakeBridge.calls('mcpServerSave')).toEqual([])
  unmount()
  await waitFor(() => expect(stored.servers[0]).toMatchObject({ toolAllow: ['a', 'b'], toolDeny: [] }))
  // One save, which carries the other settings of the server along unchanged.
  expect(fakeBridge.calls('mcpServerSave')).toMatchObject([
    [{ id: 'one', enabled: false, env: { KEY: 'sk-…' } }],
  ])
})

test('whoever pauses after a comma goes on behind it', async () => {
  // Time also moves on by itself, because waitFor needs running timers to look again.
  vi.useFakeTimers({ shouldAdvanceTime: true })
  const stored = start([server('one')])
  render(<MCPPanel />)
  const deny = screen.getByLabelText<HTMLInputElement>('Deny')
  fireEvent.change(deny, { target: { value: 'a, ' } })
  // As long as the pause before storing; the two have to change together.
  await vi.advanceTimersByTimeAsync(700)
  await waitFor(() => expect(stored.servers[0]?.toolDeny).toEqual(['a']))
  // The list is stored as a alone, yet the field keeps the comma and the space. Only the blur
  // drops the typed text and shows the stored list.
  expect(deny.value).toBe('a, ')
  fireEvent.blur(deny)
  await waitFor(() => expect(deny.value).toBe('a'))
  vi.useRealTimers()
})

test('a tool shows what is known against it, and is switched off when the main half says so', async () => {
  const stored = start(
    [server('one')],
    [
      {
        name: 'wipe',
        destructive: true,
        denied: true,
        annotations: { readOnlyHint: true },
        suspicious: ['exfiltrate'],
      },
    ],
  )
  // Together with the tool's own denied flag this makes two DENIED stamps, one from each source.
  stored.decisions = { ...NOTHING, approvals: { 'one::wipe': 'deny' } }
  render(<MCPPanel />)
  const unfold = await screen.findByRole('button', { name: 'Health' })
  fireEvent.click(unfold)
  const tool = (await screen.findByText('wipe')).closest('li') as HTMLElement
  expect(within(tool).getAllByText('DENIED')).toHaveLength(2)
  expect(within(tool).queryByText('RO')).toBeNull()

  const toggle = within(tool).getByRole('switch')
  fireEvent.click(toggle)
  await waitFor(() => expect(useAppStore.getState().notice).toBe('Tool switch is unavailable in this build.'))
  expect(toggle.getAttribute('aria-checked')).toBe('true')

  // The decision is stored before the reply, since the panel reads the decisions again right after
  // it.
  fakeBridge.answer({
    mcpToolEnable(_, name) {
      stored.decisions = { ...NOTHING, disabledTools: { one: [name] } }
      return { ok: true, disabled: [name] }
    },
  })
  fireEvent.click(toggle)
  await within(tool).findByText('Disabled — hidden from the model until re-enabled.')
})

test('a server that could not be removed stays in the list', async () => {
  start([server('one')])
  // The call reports success, but the stored servers still contain this one, and the panel has to
  // go by that.
  fakeBridge.answer({ mcpServerDelete: () => ({ ok: true }) })
  render(<MCPPanel />)
  fireEvent.click(screen.getByRole('button', { name: 'Delete' }))
  fireEvent.click(within(screen.getByRole('alert')).getByRole('button', { name: 'Delete' }))
  await waitFor(() => expect(useAppStore.getState().notice).toBe('The server could not be removed.'))
  expect(screen.getByRole('switch', { name: 'one' })).toBeTruthy()
})

// The cases are a full group of four characters, a length that rounds up from 0.75, and a number
// large enough for a thousands separator.
test.each([
  [{ blob: 'AAAA', mimeType: 'image/png' }, ' · image/png · ~3 bytes'],
  [{ blob: 'A' }, ' · ~1 bytes'],
  [{ blob: 'A'.repeat(4000) }, ' · ~3,000 bytes'],
])('what a binary resource tells of itself: %#', (content, facts) => {
  expect(binaryFacts(content)).toBe(facts)
})
