/*
 * Renders whole settings pages and drives them as a user would, with canned answers in place of
 * the real bridge. Each test prepares the store or the answers that its page needs, clicks or
 * types, and then looks at the store, the screen, the toasts or the recorded bridge calls. Several
 * answers are deliberately late, refused or rejected, because the states in between are what is
 * being tested.
 */
import { act, fireEvent, render, screen, waitFor } from '@testing-library/react'
import { beforeEach, expect, test } from 'vitest'
import '../texts.ts'
import { fakeBridge } from '../../../../test/support/page/fakeBridge.ts'
import { useToasts } from '../../../lib/toasts.ts'
import { useAppStore } from '../../../store/appStore.ts'
import { AgentSettings } from './agent/AgentSettings.tsx'
import { MemorySkillsSettings } from './MemorySkillsSettings.tsx'
import { McpSettings } from './mcp/McpSettings.tsx'
import { PluginsSettings } from './PluginsSettings.tsx'

/**
 * Read anew at each call, because a state kept in a variable would not show later changes.
 */
const store = () => useAppStore.getState()
const button = (name: string | RegExp) => screen.getByRole<HTMLButtonElement>('button', { name })
const toasts = () => useToasts.getState().map(({ title }) => title)

beforeEach(() => {
  useAppStore.setState({ settingsLoaded: true })
  // A save answers with the very settings it was given, as if nothing had been corrected on the
  // way.
  fakeBridge.answer({ saveSettings: (settings) => settings })
})

test('the reset of the agent drops whatever else was set for it', () => {
  store().updateSettings({
    agent: { allowModelFailover: false, autoMemory: false, networkAllowlist: ['a.org'] },
  })
  render(<AgentSettings />)
  fireEvent.click(button('Reset to defaults'))
  expect(store().settings.agent).not.toHaveProperty('networkAllowlist')
  expect(store().settings.agent).not.toHaveProperty('autoMemory')
  // Neither limit was set before, so this shows that the reset writes the defaults out and does
  // not merely empty the object.
  expect(store().settings.agent).toMatchObject({ maxTurns: 40, taskBudgetUsd: 2 })
})

test('the hosts follow the settings until somebody types, and count when the field is left', () => {
  render(<AgentSettings />)
  const field = screen.getByRole<HTMLTextAreaElement>('textbox', { name: 'Network allowlist' })
  // A change from outside while nobody has typed yet: the field has to take it over.
  act(() => store().updateSettings({ agent: { ...store().settings.agent, networkAllowlist: ['a.org'] } }))
  expect(field.value).toBe('a.org')
  fireEvent.change(field, { target: { value: 'a.org\nhttps://B.org/v1' } })
  // Typing alone leaves the store as it was. The blur below stores the hosts, with the typed
  // address cut down to b.org.
  expect(store().settings.agent.networkAllowlist).toEqual(['a.org'])
  fireEvent.blur(field)
  expect(store().settings.agent.networkAllowlist).toEqual(['a.org', 'b.org'])
})

test("a role's own provider that has no key is told", () => {
  render(<AgentSettings />)
  // Without a key for any other provider the pick falls back to the first other one, so the
  // override is stored and the missing key is told.
  fireEvent.click(button('Auto-pick different provider for Verify'))
  expect(store().settings.agent.modelRoles?.verify).toBeTruthy()
  expect(screen.getByText('No API key')).toBeTruthy()
  fireEvent.click(button(/^Clear override: Verifier/))
  expect(store().settings.agent.modelRoles).toEqual({})
})

test("the skills are counted anew in another folder, and the old folder's number goes", async () => {
  const counts: Record<string, number> = { '/a': 3 }
  fakeBridge.answer({
    // The list of /b never arrives, which holds the page in the moment between the two folders.
    skillsManagerList: (folder: string) =>
      folder in counts ? Array(counts[folder]).fill({}) : new Promise(() => {}),
  })
  useAppStore.setState({ workspace: '/a' })
  render(<MemorySkillsSettings />)
  await screen.findByText('Manage skills · 3')
  act(() => useAppStore.setState({ workspace: '/b' }))
  // A plain string has to match the whole text, so this fails as long as the 3 of /a is still
  // shown.
  expect(screen.getByText('Manage skills')).toBeTruthy()
})

test('a found server is taken over switched off; a refused one keeps its button', async () => {
  const found = { id: 'fs', name: 'fs', command: 'npx', args: ['fs'], enabled: true }
  // The answers read this variable and the next one when they are called, so the test can lift the
  // refusal midway and see the stored servers change.
  let refusal: string | null = 'The address is no http address.'
  let stored: unknown[] = []
  fakeBridge.answer({
    getSettings: () => ({ mcpServers: stored }),
    rivalsMcp: () => [{ source: 'Codex', servers: [found] }],
    mcpServerSave: (server) => {
      if (refusal) return { ok: false, error: refusal }
      stored = [server]
      return { ok: true }
    },
  })
  render(<McpSettings />)
  fireEvent.click(button('Import from installed agents'))
  fireEvent.click(await screen.findByRole('button', { name: 'Add: fs' }))
  await waitFor(() => expect(toasts()).toContain(refusal))
  refusal = null
  // The same button is still there after the refusal, and now the save goes through.
  fireEvent.click(button('Add: fs'))
  await screen.findByText('Added')
  // The other agent had the server enabled; that flag is the one thing that differs in what is
  // stored.
  expect(stored).toEqual([{ ...found, enabled: false }])
  // The first click closes the list and the second opens it again, which must not scan a second
  // time.
  fireEvent.click(button('Import from installed agents'))
  fireEvent.click(button('Import from installed agents'))
  expect(fakeBridge.calls('rivalsMcp')).toHaveLength(1)
})

test('plugins: what the enabled ones add, and no notice when the user declines one', async () => {
  const plugin = { name: 'P', version: '1', source: 'file', installedAt: 0, dir: '' }
  fakeBridge.answer({
    pluginsList: () => [
      { ...plugin, id: 'a', enabled: true, mcpCount: 2, promptCount: 1 },
      { ...plugin, id: 'b', enabled: false, mcpCount: 0, promptCount: 5 },
    ],
    pluginsStarters: () => [{ id: 's', name: 'Web Pack', version: '1' }],
    pluginsInstallStarter: () => Promise.reject(new Error('PLUGIN_DECLINED')),
  })
  render(<PluginsSettings />)
  // Plugin b is not enabled, so its 5 prompts are left out of the sum.
  await screen.findByText('2 MCP · 1 /')
  const install = await screen.findByRole<HTMLButtonElement>('button', { name: 'Install: Web Pack' })
  fireEvent.click(install)
  // The list is read a second time after the declined install. Waiting for that and for the button
  // makes sure the attempt is over; otherwise the empty toasts would prove nothing.
  await waitFor(() => expect(fakeBridge.calls('pluginsList')).toHaveLength(2))
  await waitFor(() => expect(install.disabled).toBe(false))
  expect(toasts()).toEqual([])
})
