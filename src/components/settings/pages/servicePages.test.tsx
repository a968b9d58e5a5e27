/*
 * Tests the service settings pages against a fake bridge, together with the small pure functions
 * behind them. A page test first sets the bridge answers or store state it needs, then renders the
 * page, acts as the user would, and checks the screen, the recorded bridge calls or the toasts.
 * Several tests change an answer between two actions, so the order of steps within them matters.
 * The app store and the toasts are module-wide, so state set by one test can be present in the
 * next.
 */
import { act, fireEvent, render, screen, waitFor } from '@testing-library/react'
import { beforeEach, expect, test, vi } from 'vitest'
import '../texts.ts'
import type { ApiServerStatus, RemoteStatus } from '../../../../shared/remote.ts'
import { fakeBridge } from '../../../../test/support/page/fakeBridge.ts'
import { useToasts } from '../../../lib/toasts.ts'
import { useAppStore } from '../../../store/appStore.ts'
import { codeInText } from '../kit/codeInText.ts'
import { AdvancedSettings, usageTotals } from './AdvancedSettings.tsx'
import { GitSettings } from './git/GitSettings.tsx'
import { ApiServerSettings, generateApiToken } from './servers/ApiServerSettings.tsx'
import { API_PORT, portAfter, REMOTE_PORT } from './servers/ports.ts'
import { RemoteSettings, secondsLeft } from './servers/RemoteSettings.tsx'
import { VoiceSettings } from './voice/VoiceSettings.tsx'

/**
 * getByRole throws when nothing or more than one element matches, so each use also asserts that
 * the button is unique.
 */
const button = (name: string | RegExp) => screen.getByRole<HTMLButtonElement>('button', { name })
const toasts = () => useToasts.getState().map(({ title }) => title)

beforeEach(() => {
  useAppStore.setState({ settingsLoaded: true })
  // Echoes the settings back, as if saving had accepted them unchanged.
  fakeBridge.answer({ saveSettings: (settings) => settings })
})

test.each([
  // What is typed, and what leaving the field sends to each server. Both are at 48000.
  ['80', null, 1024],
  ['70000', null, 65_535],
  ['48000', null, 48_000],
  ['', null, 48_888],
  ['5000', 5000, 5000],
])('the port "%s"', (typed, api, remote) => {
  // Null for 80, 70000 and the empty text because they are no valid port, and for 48000 because it
  // is already in force.
  expect(API_PORT.sent(typed, 48_000)).toBe(api)
  // Out-of-range input moves to the nearest limit. Empty text counts as 0 and so becomes the
  // default, 48888.
  expect(REMOTE_PORT.sent(typed, 48_000)).toBe(remote)
})

test('a step of a port begins at one that is valid, and ends at the limits', () => {
  // 80 is no valid port, so the step starts from 48000, the one in force.
  expect(portAfter(API_PORT.start('80', 48_000), -1)).toBe(47_999)
  // 65535 + 1 is clamped back to 65535.
  expect(portAfter(API_PORT.start('65535', 48_000), 1)).toBe(65_535)
  expect(portAfter(REMOTE_PORT.start('', 48_000), 1)).toBe(48_889)
})

test('the time that a code has left is never less than none', () => {
  // 9500 ms are left, and a started second counts as a whole one.
  expect(secondsLeft(10_500, 1000)).toBe(10)
  expect(secondsLeft(1000, 9000)).toBe(0)
})

test('code keeps its order in an Arabic sentence, and English stays as it is', () => {
  // The marks are Unicode directional isolates, which are invisible. Replacing them with a bar
  // makes the expected strings readable.
  const marked = (text: string) => codeInText(text).replace(/[\u2068\u2069]/g, '|')
  expect(marked('إنشاء جلسة {title?}')).toBe('إنشاء جلسة |{title?}|')
  expect(marked('بصيغة «Authorization: Bearer <token>» (أو ?token= مع EventSource)')).toBe(
    'بصيغة «|Authorization: Bearer <token>|» (أو |?token=| مع |EventSource|)',
  )
  expect(marked('مجلد (~/.varova افتراضياً)')).toBe('مجلد (|~/.varova| افتراضياً)')
  // Text without Arabic gets no marks at all.
  expect(marked('Create {title?}')).toBe('Create {title?}')
})

test('a token is 32 hexadecimal characters', () => {
  expect(generateApiToken()).toMatch(/^[0-9a-f]{32}$/)
})

const apiStatus: ApiServerStatus = {
  running: false,
  port: 47_777,
  tokenMasked: '',
  baseUrl: 'http://127.0.0.1:47777',
  requests: 0,
}

test('the switch of the API server shows what is stored, not what was clicked', async () => {
  let enabled = false
  fakeBridge.answer({
    getSettings: () => ({ apiServer: { enabled } }),
    apiServerGet: () => apiStatus,
    // An answer that carries an error, not a rejection: the request went through, and the stored
    // setting stays off.
    apiServerSet: () => ({ ...apiStatus, error: 'ENOSPC' }),
  })
  render(<ApiServerSettings />)
  const turn = screen.getByRole('switch')
  fireEvent.click(turn)
  await screen.findByText('ENOSPC')
  expect(turn.ariaChecked).toBe('false')

  // From here the settings re-read after a change say on, so the same click now moves the switch.
  enabled = true
  fireEvent.click(turn)
  await waitFor(() => expect(turn.ariaChecked).toBe('true'))
})

/**
 * Meets every condition for showing the QR code: running, a url, reachable, and no error code.
 */
const remoteStatus: RemoteStatus = {
  running: true,
  enabled: true,
  port: 48_888,
  url: 'http://10.0.0.2:48888/#c=1',
  lanAddress: '10.0.0.2',
  tokenMasked: 'abcd…',
  pairingExpiresAt: Date.now() + 60_000,
  qrDataUrl: 'data:image/png;base64,',
  lanCandidates: [],
  reachable: true,
}

test('a phone is told nothing while no phone can get in, and the field shows the address that is wrong', async () => {
  let status = remoteStatus
  fakeBridge.answer({
    // Read again after a change. Were this host in the store from the start, the typed address
    // would equal the chosen one and nothing would be sent.
    getSettings: () => ({ remote: { enabled: true, host: '10.9.9.9' } }),
    remoteGet: () => status,
    remoteSet: ({ host }) => {
      if (host) status = { ...remoteStatus, error: 'no such host', errorCode: 'LAN_HOST_NOT_FOUND' }
      return status
    },
  })
  render(<RemoteSettings />)
  await screen.findByAltText('VAVEDI Remote QR')
  const field = screen.getByRole<HTMLInputElement>('textbox', { name: /LAN address/ })
  // Focusing and leaving without typing must not turn the automatic address into a chosen one.
  fireEvent.focus(field)
  fireEvent.blur(field)
  expect(fakeBridge.calls('remoteSet')).toEqual([])
  fireEvent.change(field, { target: { value: '10.9.x9.9' } })
  fireEvent.blur(field)
  // The label belongs to the error code and takes the place of the service's own "no such host".
  await screen.findByText('The selected LAN IP is not on this machine.')
  expect(screen.getByText('Choose one of the detected addresses above.')).toBeTruthy()
  // The service still runs here; the error code alone takes the QR code away.
  expect(screen.queryByAltText('VAVEDI Remote QR')).toBeNull()
  await waitFor(() => expect(field.value).toBe('10.9.9.9'))
  // The bad address came back as a status and not as a rejection, so the page shows it in place
  // and no toast appears.
  expect(toasts()).toEqual([])
})

test('a worktree is removed only when the user agrees, and the main checkout never', async () => {
  const confirm = vi.spyOn(window, 'confirm').mockReturnValue(false)
  const main = { name: 'w', path: '/w', branch: 'main', createdAt: 1 }
  const own = { name: 'fix', path: '/vavedi-fix', branch: 'vavedi/fix', createdAt: 1, dirty: true }
  fakeBridge.answer({
    worktreeList: () => [main, own],
    worktreeRemove: () => true,
    worktreeCreate: (_folder, name) => ({ ...own, name, branch: `vavedi/${name}` }),
  })
  useAppStore.setState({ workspace: '/w' })
  render(<GitSettings />)
  await screen.findByText('main')
  // Two worktrees are listed but a single button may match, which proves that the main checkout
  // has none.
  const remove = button(/^Remove this worktree/)
  fireEvent.click(remove)
  expect(confirm).toHaveBeenCalledWith('Remove this worktree?')
  expect(fakeBridge.calls('worktreeRemove')).toEqual([])
  // The same button is clicked again, so the user's answer is the only difference between no call
  // and one call.
  confirm.mockReturnValue(true)
  fireEvent.click(remove)
  await waitFor(() => expect(fakeBridge.calls('worktreeRemove')).toEqual([['/w', 'fix', true]]))
  await waitFor(() => expect(toasts()).toEqual(['Removed fix']))

  const name = screen.getByRole<HTMLInputElement>('textbox')
  const create = async (typed: string) => {
    fireEvent.change(name, { target: { value: typed } })
    await act(async () => fireEvent.click(button('Create worktree')))
  }
  // A name with a dot is refused before the bridge is called.
  await create('a.b')
  expect(fakeBridge.calls('worktreeCreate')).toEqual([])
  // The name is trimmed and lowercased on its way to the bridge.
  await create(' Feature-X ')
  expect(fakeBridge.calls('worktreeCreate')).toEqual([['/w', 'feature-x']])
  await waitFor(() => expect(name.value).toBe(''))
})

test.each([
  ['fatal: not a git repository', /^Not a git repository/],
  ['git has not answered in time', 'git has not answered in time'],
])('a list of worktrees that fails with "%s"', async (reason, shown) => {
  // The first reason is replaced by wording of the page's own, while the second is shown exactly
  // as it came.
  fakeBridge.answer({ worktreeList: () => Promise.reject(new Error(reason)) })
  useAppStore.setState({ workspace: '/w' })
  render(<GitSettings />)
  await screen.findByText(shown)
  expect(screen.queryByText('Loading…')).toBeNull()
})

test('what was used is summed up, whatever the file holds', () => {
  // The cast passes a value the type forbids, because a settings file may lack the log.
  expect(usageTotals(undefined as never)).toEqual({ runs: 0, tokens: 0, costUsd: 0, days: 0 })
  const day = { date: '2026-03-01', runs: 2, tokens: 1_234_567, costUsd: 0.5 }
  // The same day is given twice and counts as two: days is the number of entries, not of distinct
  // dates.
  expect(usageTotals([day, day])).toEqual({ runs: 4, tokens: 2_469_134, costUsd: 1, days: 2 })
})

test('the history is cleared by the second click within its time, which another armed row prolongs', () => {
  vi.useFakeTimers()
  try {
    useAppStore
      .getState()
      .updateSettings({ usageLog: [{ date: '2026-03-01', runs: 1, tokens: 1, costUsd: 0 }] })
    render(<AdvancedSettings />)
    const days = () => useAppStore.getState().settings.usageLog.length
    const armed = () => screen.queryAllByRole('button', { name: 'Click again to confirm' })
    const pass = (ms: number) => act(() => vi.advanceTimersByTime(ms))
    fireEvent.click(button('Clear'))
    // Longer than the confirmation lasts, so the next click arms the button anew and the log keeps
    // its entry.
    pass(3600)
    fireEvent.click(button('Clear'))
    expect(days()).toBe(1)
    pass(2000)
    fireEvent.click(button('Reset all settings'))
    // Clear was armed 5000 ms ago, more than the 3600 that disarmed it before. Both buttons are
    // still armed because arming the reset row at 2000 ms renewed the time.
    pass(3000)
    expect(armed()).toHaveLength(2)
    fireEvent.click(armed()[0] as HTMLElement)
    expect(days()).toBe(0)
    expect(button('Clear')).toBeTruthy()
  } finally {
    // Runs even when an expectation fails, so that later tests do not inherit the fake clock.
    vi.useRealTimers()
  }
})

test('without a microphone the test says so; the provider names its own model', () => {
  useAppStore.getState().updateSettings({ voice: { asrProvider: 'groq' } as never })
  render(<VoiceSettings />)
  expect(screen.getByPlaceholderText('whisper-large-v3')).toBeTruthy()
  // The alert is read without waiting, so the message has to appear as part of the click.
  fireEvent.click(button('Record 3s and transcribe'))
  expect(screen.getByRole('alert').textContent).toBe('No microphone found, or access was denied.')
})
