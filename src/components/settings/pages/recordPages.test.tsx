import { act, fireEvent, render, screen, waitFor } from '@testing-library/react'
import { beforeEach, expect, test, vi } from 'vitest'
import '../texts.ts'
import type { UpdateStatus } from '../../../../shared/bridge/updates.ts'
import type { ApprovalRule, SecurityStatus } from '../../../../shared/security.ts'
import { OFFICIAL_FEED } from '../../../../shared/updates.ts'
import { fakeBridge } from '../../../../test/support/page/fakeBridge.ts'
import { useAppStore } from '../../../store/appStore.ts'
import { ApprovalsSettings, ruleText } from './ApprovalsSettings.tsx'
import { falseDonePercent } from './EvidenceSettings.tsx'
import { FeedbackSettings } from './FeedbackSettings.tsx'
import { LogsSettings } from './LogsSettings.tsx'
import { PrivacySecuritySettings } from './privacy/PrivacySecuritySettings.tsx'
import { updateStamp, validateFeedUrl } from './updates/status.ts'
import { UpdatesSettings } from './updates/UpdatesSettings.tsx'

const store = () => useAppStore.getState()
const button = (name: string | RegExp) => screen.getByRole<HTMLButtonElement>('button', { name })

let guarded: SecurityStatus
beforeEach(() => {
  useAppStore.setState({ settingsLoaded: true })
  guarded = {
    terminalGuard: 'on',
    fsConfinement: true,
    allowedRoots: ['/a'],
    redactionsThisSession: 0,
    blockedCommands: 1,
    auditCount: 3,
    secretsStored: 2,
    safeStorage: { available: true, backend: 'libsecret' },
  }
  fakeBridge.answer({
    saveSettings: (patch) => patch,
    secStatus: () => ({ ...guarded }),
    secAuditRecent: () => [],
  })
})

test('the tally grows with a blocked command, which is told without its secrets', async () => {
  const { unmount } = render(<PrivacySecuritySettings />)
  await screen.findByText('libsecret')
  guarded.blockedCommands = 2
  act(() => {
    fakeBridge.push('onSecurityEvent', { ts: '2026-01-01T10:00:00Z', kind: 'term_blocked' })
    fakeBridge.push('onTermBlocked', { terminalId: '1', cmd: 'sudo login password=hunter22', reasons: [] })
  })
  await screen.findByText('Blocked this trail: 2')
  expect(store().notice).toBe('Terminal guard blocked: sudo login password=«redacted» — dangerous command')
  unmount()
  expect(fakeBridge.listeners('onSecurityEvent')).toBe(0)
})

test("the guard's control shows what the guard says", async () => {
  render(<PrivacySecuritySettings />)
  await screen.findByText('libsecret')
  const off = screen.getByRole('radio', { name: 'OFF' })
  fakeBridge.answer({ saveSettings: () => Promise.reject(new Error('Disk full')) })
  fireEvent.click(off)
  await waitFor(() => expect(fakeBridge.calls('secStatus').length).toBeGreaterThan(1))
  expect(off.getAttribute('aria-checked')).toBe('false')
  guarded.terminalGuard = 'off'
  fireEvent.click(off)
  await waitFor(() => expect(off.getAttribute('aria-checked')).toBe('true'))
})

test('nothing is deleted without a yes, nor the conversations during a run', async () => {
  const confirm = vi.spyOn(window, 'confirm').mockReturnValue(false)
  const secClearSessions = vi.fn(() => ({ ok: false, removed: 0, error: 'EACCES' }))
  fakeBridge.answer({ secClearSessions })
  const usageLog = [{ date: '2026-03-01', runs: 1, tokens: 1, costUsd: 0 }]
  store().updateSettings({ usageLog })
  render(<PrivacySecuritySettings />)
  const [clear, ...others] = screen.getAllByRole<HTMLButtonElement>('button', { name: 'Clear' })
  if (!clear) throw new Error('no button')
  for (const button of [clear, ...others]) fireEvent.click(button)
  expect(secClearSessions).not.toHaveBeenCalled()
  expect(store().settings.usageLog).toEqual(usageLog)
  confirm.mockReturnValue(true)
  fireEvent.click(clear)
  await waitFor(() => expect(store().notice).toBe('EACCES'))
  act(() => useAppStore.setState({ running: true }))
  expect(clear.disabled).toBe(true)
})

const rule = (key: string): ApprovalRule => ({ key, command: '', ts: 0, allow: true })

test('with a folder open, its own rules are listed, and a revoked one goes', async () => {
  const groups = [
    { workspace: '/a', workspaceHash: '1', rules: [rule('cmd:git push')] },
    { workspace: '2', workspaceHash: '2', rules: [rule('mcp:files')] },
  ]
  fakeBridge.answer({
    approvalsList: () => ({ groups, total: 2, file: '/rules.json' }),
    approvalsRevoke: () => {
      groups.shift()
      return 1
    },
  })
  useAppStore.setState({ workspace: '/a' })
  render(<ApprovalsSettings />)
  fireEvent.click(await screen.findByRole('button', { name: 'Revoke: git push' }))
  await screen.findByText(/^Nothing granted yet/)
  expect(store().notice).toBe('Rule revoked (1)')
  expect(screen.queryByText('files')).toBeNull()
})

test('rules that cannot be read are no empty list', async () => {
  render(<ApprovalsSettings />)
  await screen.findByText('The rules could not be read.')
  expect(screen.queryByText(/^Nothing granted yet/)).toBeNull()
})

test.each([
  ['cmd:git push', '', 'git push'],
  ['cmd:git push', 'git push origin', 'git push origin'],
  ['mcp:files', 'ignored', 'files'],
])('the rule %s of "%s" reads %s', (key, command, text) => {
  expect(ruleText({ key, command })).toBe(text)
})

test('without claims there is no false-done rate', () => {
  expect(falseDonePercent({ claimed: 0, rate: 0.5 })).toBe(0)
  expect(falseDonePercent({ claimed: 8, rate: 0.125 })).toBe(13)
})

test('a refused suggestion stays in its field, a saved one leaves it', async () => {
  let answer: object = { ok: false, error: 'Disk full' }
  fakeBridge.answer({ feedbackList: () => [], feedbackSave: () => answer })
  render(<FeedbackSettings />)
  const field = screen.getByRole<HTMLTextAreaElement>('textbox', { name: 'Suggestions box' })
  const send = button('Send suggestion')
  fireEvent.change(field, { target: { value: ' ab ' } })
  expect(send.disabled).toBe(true)
  fireEvent.change(field, { target: { value: 'More light' } })
  fireEvent.click(send)
  await waitFor(() => expect(store().notice).toBe('Disk full'))
  expect(field.value).toBe('More light')
  answer = { ok: true, entry: { id: 'fb-1' } }
  fireEvent.click(send)
  await screen.findByText('fb-1')
  expect(field.value).toBe('')
  expect(store().notice).toBe('Saved on this device. Copy it to send it to us.')
})

test('the official feed is stored as none', async () => {
  let stored = 'https://example.org/feed'
  fakeBridge.answer({
    getSettings: () => ({ updates: { feedUrl: stored } }),
    updateFeedUrl: () => stored || OFFICIAL_FEED,
    updateSetFeedUrl: (url) => {
      stored = url
      return url || OFFICIAL_FEED
    },
  })
  render(<UpdatesSettings />)
  const field = screen.getByRole<HTMLInputElement>('textbox', { name: 'Update feed URL' })
  await waitFor(() => expect(field.value).toBe(stored))

  fireEvent.change(field, { target: { value: 'http://example.org/x' } })
  fireEvent.blur(field)
  expect(screen.getByRole('alert').textContent).toMatch(/^Use an https/)
  expect(button('Check now').disabled).toBe(true)
  expect(fakeBridge.calls('updateSetFeedUrl')).toEqual([])

  fireEvent.change(field, { target: { value: OFFICIAL_FEED } })
  fireEvent.blur(field)
  await waitFor(() => expect(store().settings.updates?.feedUrl).toBe(''))
  await waitFor(() => expect(field.value).toBe(OFFICIAL_FEED))

  fireEvent.blur(field)
  expect(fakeBridge.calls('updateSetFeedUrl')).toEqual([['']])
})

test.each([
  ['', true],
  ['https://example.org', true],
  ['http://127.0.0.1:8080/x', true],
  ['http://127.0.0.2/', false],
  ['ftp://example.org', false],
  ['feed', false],
])('the feed "%s" is allowed: %s', (url, isAllowed) => {
  expect(validateFeedUrl(url) === null).toBe(isAllowed)
})

test.each([
  [{ state: 'downloading', progress: { percent: 99.6, transferred: 1, total: 1 } }, 'Downloading 100%'],
  [{ state: 'downloading' }, 'Downloading 0%'],
  [{ state: 'available' }, 'Available · v?'],
  [{ state: 'none' }, 'Up to date'],
  [{ state: 'later' }, 'Up to date'],
])('%j reads "%s"', (status, text) => {
  expect(updateStamp(status as UpdateStatus)[0].en).toBe(text)
})

test('an empty log is told, and so is one that cannot be had', async () => {
  fakeBridge.answer({ logsExport: () => ({ content: null }) })
  render(<LogsSettings />)
  fireEvent.click(button('Export'))
  await waitFor(() => expect(store().notice).toBe('The log is empty — nothing to export yet.'))
  fakeBridge.answer({ logsExport: undefined })
  await waitFor(() => expect(button('Export').disabled).toBe(false))
  fireEvent.click(button('Export'))
  await waitFor(() => expect(store().notice).toBe('Could not export the log'))
})
