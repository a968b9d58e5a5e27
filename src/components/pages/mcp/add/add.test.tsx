/*
 * Runs the whole panel against a fake bridge and checks the ways to a new server: from the
 * catalogue, by the form and from the registry. Each test begins with start(), which empties the
 * servers in the store, sets the default answers and renders the panel. Tests that need a refusal
 * or search pages set further answers afterwards.
 */
import { fireEvent, render, screen, waitFor, within } from '@testing-library/react'
import { expect, test } from 'vitest'
import type { MCPServerConfig, McpRegistryPage, McpRegistryResult } from '../../../../../shared/mcp.ts'
import { fakeBridge } from '../../../../../test/support/page/fakeBridge.ts'
import { useAppStore } from '../../../../store/appStore.ts'
import { MCPPanel } from '../MCPPanel.tsx'

/** A main half that keeps servers. */
function start() {
  // One array joins the fake calls: saving pushes into it and getSettings hands out a copy. A
  // saved server therefore appears when the settings are read again, and the test can look at the
  // same array.
  const servers: MCPServerConfig[] = []
  // The store outlives a single render, so servers left by an earlier test would make catalogue
  // entries count as added.
  useAppStore.setState((s) => ({ settings: { ...s.settings, mcpServers: [] }, settingsLoaded: true }))
  fakeBridge.answer({
    mcpServersGet: () => ({ servers: [], presets: [], totalTools: 0 }),
    mcpHealthGet: () => [],
    mcpV2SettingsGet: () => ({ autoQuarantine: false, quarantined: [], approvals: {}, disabledTools: {} }),
    mcpCallLog: () => [],
    getSettings: () => ({ mcpServers: [...servers] }),
    mcpServerSave(server) {
      servers.push(server as MCPServerConfig)
      return { ok: true }
    },
  })
  render(<MCPPanel />)
  return servers
}

const openTab = (name: string) => fireEvent.click(screen.getByRole('tab', { name }))
/**
 * Goes from the heading up to its list item, because the buttons of different cards bear the same
 * name.
 */
const cardOf = (name: string) => within(screen.getByRole('heading', { name }).closest('li') as HTMLElement)

test('a server of the catalogue is added with one click; one that needs a token opens its form', async () => {
  const servers = start()
  openTab('Catalog')
  fireEvent.click(cardOf('Playwright').getByRole('button', { name: 'Add to MCP servers' }))
  // Adding is asynchronous, and the notice comes after the save and the change of tab. Waiting for
  // it makes the following checks meaningful.
  await waitFor(() => expect(useAppStore.getState().notice).toBe('Added "Playwright" to MCP servers.'))
  expect(screen.getByRole('tab', { name: /Servers/ }).getAttribute('aria-selected')).toBe('true')
  expect(screen.queryByRole('form')).toBeNull()

  // The first adding has led back to the list of servers, so the catalogue must be opened again.
  openTab('Catalog')
  fireEvent.click(cardOf('Hugging Face').getByRole('button', { name: 'Add to MCP servers' }))
  const form = within(await screen.findByRole('form', { name: 'Hugging Face' }))
  // The placeholder has to be readable in the form, which shows that the form was filled from the
  // config as sent.
  expect(form.getByLabelText<HTMLInputElement>('Headers (JSON)').value).toContain('<YOUR_HF_TOKEN>')
  expect(servers.map(({ catalogId }) => catalogId)).toEqual(['playwright', 'huggingface'])
})

test('what the main half refuses stays in the form, with the reason', async () => {
  start()
  // Replaces the saving answer of start(), so the refusal comes from beyond the form.
  fakeBridge.answer({ mcpServerSave: () => ({ ok: false, error: 'No room.' }) })
  // More than one button may carry this name, and the first will do.
  fireEvent.click(screen.getAllByRole('button', { name: 'Add server' })[0] as HTMLElement)
  const form = within(screen.getByRole('form', { name: 'Add server' }))
  const type = (label: string, value: string) =>
    fireEvent.change(form.getByLabelText(label), { target: { value } })
  type('Name', 'Mine')
  type('Command', 'npx')
  // One below the limit of 1000, so the form itself objects and the refusal 'No room.' is not
  // reached yet.
  type('Timeout (ms)', '999')
  fireEvent.click(form.getByRole('button', { name: 'Save' }))
  expect(form.getByRole('alert').textContent).toBe('Timeout must be ≥ 1000 ms')
  // An empty timeout passes the form's check, which lets the second save get as far as the bridge.
  type('Timeout (ms)', '')
  fireEvent.click(form.getByRole('button', { name: 'Save' }))
  await form.findByText('No room.')
  expect(form.getByLabelText<HTMLInputElement>('Name').value).toBe('Mine')
})

test('a result of the registry is added after a yes; the next page belongs to the same search, also at a second try', async () => {
  start()
  const result = (id: string): McpRegistryResult => ({
    ...{ id, name: id, description: '', transport: 'stdio', command: 'npx', args: ['-y', id] },
  })
  // Handed out one per call, in this order: a page with a cursor, a failure without one, then the
  // last page.
  const pages: McpRegistryPage[] = [
    { ok: true, results: [result('one')], nextCursor: 'n' },
    { ok: false, results: [], error: 'No answer.' },
    { ok: true, results: [result('two')] },
  ]
  fakeBridge.answer({
    mcpRegistrySearch: () => pages.shift() as McpRegistryPage,
    mcpRegistryAdd: () => ({ ok: false, error: 'Already configured as "One" — nothing new was added.' }),
  })
  openTab('Registry')
  const field = screen.getByRole('textbox', { name: /Search the official/ })
  fireEvent.change(field, { target: { value: ' git ' } })
  fireEvent.click(screen.getByRole('button', { name: 'Search' }))
  const more = await screen.findByRole('button', { name: 'Load more' })
  // Typed but not submitted. The calls checked below must still carry 'git' and not 'other'.
  fireEvent.change(field, { target: { value: 'other' } })
  fireEvent.click(more)
  await screen.findByText('No answer.')
  fireEvent.click(screen.getByRole('button', { name: 'Load more' }))
  await screen.findByText('npx -y two')
  // The last two calls are equal because the failed page left the cursor 'n' in place for another
  // try.
  expect(fakeBridge.calls('mcpRegistrySearch')).toEqual([
    ['git', undefined],
    ['git', 'n'],
    ['git', 'n'],
  ])
  // The first click only raises the question, hence no call yet. The confirming button has the
  // same name, so the same query finds it for the second click.
  fireEvent.click(cardOf('one').getByRole('button', { name: 'Add server' }))
  expect(fakeBridge.calls('mcpRegistryAdd')).toEqual([])
  fireEvent.click(cardOf('one').getByRole('button', { name: 'Add server' }))
  await screen.findByText(/^Already configured as "One"/)
})
