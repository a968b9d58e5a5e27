/*
 * Checks what a phone gets to see of a run: first the pure steps from events to rows and from a
 * request to its card, then whole runs against a scripted model server. startMirror runs before
 * each test, as phoneState() reads what the mirror has followed. Tasks come in through
 * sendFromPhone or, as from the window, through playRun.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { QUIET_PUSHES } from '../../../shared/bridge/quiet.ts'
import type { AgentEvent, ApprovalRequestEvent } from '../../../shared/run/events.ts'
import { DEFAULT_SETTINGS } from '../../../shared/settings/settings.ts'
import {
  type ModelServer,
  type Script,
  startModelServer,
  turn,
} from '../../../test/support/modelServer/index.ts'
import { tempFolder } from '../../../test/support/tempFolder.ts'
import { platform } from '../../platform/index.ts'
import { saveSettings } from '../../services/settings/store.ts'
import { endRuns, liveRuns, playRun } from '../runs/liveRuns.ts'
import { type MirrorRow, startMirror, withEvent } from './mirror.ts'
import { sendFromPhone } from './send.ts'
import { phoneCard, phoneRow, phoneState } from './state.ts'

let server: ModelServer
let stop: () => void
let folder: string

beforeEach(() => {
  vi.stubEnv('VAVEDI_TEST_USERDATA', tempFolder())
  folder = tempFolder()
  stop = startMirror()
})
afterEach(async () => {
  await endRuns()
  stop()
  // Tests that play no run start no model server, so there may be none to close.
  await server?.close()
})

async function serve(...turns: Script[]): Promise<void> {
  server = await startModelServer(turns)
  saveSettings({
    ...DEFAULT_SETTINGS,
    recentPaths: [folder],
    providers: { custom: { baseUrl: server.url } },
    model: { provider: 'custom', model: 'scripted-model' },
  })
}

const shownTexts = () => phoneState().messages.map(({ text }) => text)

test('a run becomes rows, as a phone reads them', () => {
  // Nine events make six rows. Deltas of one kind that follow each other are joined, so 'Loo' and
  // 'king' become 'Looking', while 'Gone' starts a new row after the tool. The heartbeat leaves no
  // row, and turn_end leaves one with an empty text.
  const events: AgentEvent[] = [
    { type: 'think_delta', text: 'H' },
    { type: 'think_delta', text: 'm'.repeat(2000) },
    { type: 'text_delta', text: 'Loo' },
    { type: 'text_delta', text: 'king' },
    { type: 'tool_start', toolCallId: 'a', name: 'read_file', args: { path: 'a' } },
    { type: 'tool_result', toolCallId: 'a', ok: false, output: 'no' },
    { type: 'text_delta', text: 'Gone' },
    { type: 'heartbeat', phase: 'streaming' },
    { type: 'turn_end' },
  ]
  const rows = events.reduce<MirrorRow[]>((all, event) => withEvent(all, event, 1), [])
  const [thought, ...others] = rows.map(phoneRow)
  // "[thinking] " has 11 characters, so the first 13 end in "Hm". The whole thought would have 11
  // + 2001 = 2012 and is cut to 1500.
  expect([thought?.text.slice(0, 13), thought?.text.length]).toEqual(['[thinking] Hm', 1500])
  expect(others).toEqual([
    { role: 'assistant', kind: '', text: 'Looking', at: 1 },
    { role: 'tool', kind: 'tool_call', text: '{"path":"a"}', toolName: 'read_file', at: 1 },
    { role: 'tool', kind: 'tool_result', text: 'no', failed: true, at: 1 },
    { role: 'assistant', kind: '', text: 'Gone', at: 1 },
    { role: 'assistant', kind: 'state', text: '', at: 1 },
  ])
})

test('commands and calls are shown to their end, other requests say that they go on', () => {
  const preview = (kind: ApprovalRequestEvent['kind']) =>
    phoneCard({
      type: 'approval_request',
      requestId: 'a',
      kind,
      title: '',
      detail: 'x'.repeat(900),
      payload: {},
    }).preview
  expect([preview('command')?.length, preview('mcp')?.length]).toEqual([900, 900])
  // Of 900 characters the first 600 stay, and the "…" after them shows that there is more.
  expect(preview('write')).toBe(`${'x'.repeat(600)}…`)
})

test('a task from a phone is followed to its end, and its next one begins anew', async () => {
  await serve(
    turn.tool('write_file', { path: 'a.txt', content: 'A' }),
    turn.text('Done.'),
    turn.text('Again.'),
  )
  expect((await sendFromPhone({ text: ' ' })).body).toEqual({ ok: false, error: 'text is required' })
  expect((await sendFromPhone({ text: 'Write a' })).body).toMatchObject({ ok: true, started: true })
  await expect.poll(() => phoneState().pendingApproval).toMatchObject({ kind: 'write' })
  expect(phoneState()).toMatchObject({ running: true, sessionTitle: 'Write a', workspace: folder })
  const { requestId = '' } = phoneState().pendingApproval ?? {}
  liveRuns()[0]?.answer({ requestId, action: 'allow' })
  // Read without waiting: the card has to be gone as soon as the run has its answer, or the phone
  // could offer it again.
  expect(phoneState().pendingApproval).toBeNull()
  await expect.poll(() => phoneState().running).toBe(false)
  expect(shownTexts()).toContain('Done.')
  // The first run has ended, so this text starts a new one, and the rows of the old one must go.
  await sendFromPhone({ text: 'Again' })
  await expect.poll(shownTexts).toContain('Again.')
  expect(shownTexts()).not.toContain('Done.')
})

test('the card on show stays while others come and go', async () => {
  const write = (path: string) => turn.tool('write_file', { path, content: 'A' })
  await serve(write('a.txt'), write('b.txt'), turn.text('Done.'), turn.text('Done.'))
  const start = (sessionId: string) =>
    playRun(
      {
        task: 'chat',
        sessionId,
        workspace: folder,
        model: { provider: 'custom', model: 'scripted-model' },
        messages: [{ id: sessionId, role: 'user', from: 'user', content: 'Write', timestamp: 1 }],
      },
      sessionId,
      { from: 'window', waitMs: 30_000, send() {} },
    )
  const older = start('older')
  const newer = start('newer')
  // Both runs have to wait on a card before one is stopped, or there would be no second card to
  // take the place of the first.
  await expect.poll(() => newer.cards).toHaveLength(1)
  await expect.poll(() => older.cards).toHaveLength(1)
  const first = phoneState().pendingApproval?.requestId
  // Which of the two cards is on show is not fixed here, so the test finds out and then stops the
  // other run first.
  const [shown, other] = older.cards[0]?.requestId === first ? [older, newer] : [newer, older]
  other.stop()
  expect(phoneState().pendingApproval?.requestId).toBe(first)
  shown.stop()
  expect(phoneState().pendingApproval).toBeNull()

  // The window shows what the phone has sent, and writes it down.
  const send = vi.spyOn(platform(), 'send')
  // Both runs have been told to stop, but nothing was awaited since, so they still count as live.
  // The text is therefore queued for the newer one, with n at 1, instead of starting a new run.
  const { sessionId } = newer
  expect((await sendFromPhone({ text: 'More' })).body).toEqual({ ok: true, queued: true, n: 1 })
  expect(send).toHaveBeenCalledWith(QUIET_PUSHES.onMessageQueued, { sessionId, text: 'More' })
})
