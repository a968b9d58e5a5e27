/*
 * Sends the export and share commands through the store's `sendMessage`, with a fake bridge in
 * place of the disk, and checks whether the text reaches the workspace or the mocked download. The
 * other tests render a share page straight from a session, parse it and query the elements. Before
 * each test the clock is set, the download mock forgets its calls and a conversation is opened, so
 * the tests share no leftovers of these.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import type { ChatMessage, SessionRecord } from '../../../shared/session.ts'
import { openConversation } from '../../../test/support/page/conversation.ts'
import { fakeBridge } from '../../../test/support/page/fakeBridge.ts'
import { download } from '../../lib/download.ts'
import { useAppStore } from '../../store/appStore.ts'
import { INITIAL_PROOF_STATE, NO_USAGE } from '../../store/state/conversation.ts'
import { sharePage } from './sharePage.ts'

// Vitest hoists this above the imports, so the code under test gets the mock too and no download
// starts.
vi.mock('../../lib/download.ts', () => ({ download: vi.fn() }))

const store = useAppStore.getState
beforeEach(() => {
  // Only `Date` is faked, so real timers still run. Months count from 0: this is 2 January 2026,
  // 03:04:05 UTC, the stamp in the expected file names.
  vi.useFakeTimers({ now: Date.UTC(2026, 0, 2, 3, 4, 5), toFake: ['Date'] })
  vi.mocked(download).mockClear()
  openConversation()
})

test.each([
  ['/export', '/w/.varova/export/session-2026-01-02.md', 'Session exported to '],
  ['/share', '/w/.varova/share/session-2026-01-02T03-04-05.html', 'Share page saved to '],
])('%s writes into the workspace, else to the downloads', async (word, path, told) => {
  fakeBridge.answer({ writeFile: () => true })
  await store().sendMessage(word)
  expect(fakeBridge.calls('writeFile').map(([to]) => to)).toEqual([path])
  expect([store().notice, download]).toEqual([told + path, download])
  expect(download).not.toHaveBeenCalled()
  fakeBridge.answer({ writeFile: () => Promise.reject(new Error('read-only')) })
  await store().sendMessage(word)
  // The download gets the bare file name, without the folders, and the same text that `writeFile`
  // was given.
  const [name, text] = vi.mocked(download).mock.calls[0] ?? []
  expect([name, text]).toEqual([path.split('/').at(-1), fakeBridge.calls('writeFile')[0]?.[1]])
})

const row = (more: Partial<ChatMessage>): ChatMessage => ({
  id: '1',
  role: 'assistant',
  content: '',
  timestamp: 0,
  ...more,
})
const call = (toolName: string) => row({ kind: 'tool_call', toolName })
const drawn = (session: Partial<SessionRecord>, language = 'en') => {
  openConversation(session)
  const proof = {
    ...INITIAL_PROOF_STATE,
    gates: [{ id: 'fakes', tone: 'ok', detail: '<i>', at: 0 } as const],
  }
  // The detail `<i>` in the gate above is markup on purpose: unescaped, it would become an element
  // and vanish from the text.
  const text = sharePage(store().session as SessionRecord, {
    language,
    proof,
    usage: NO_USAGE,
    exportedAt: 0,
  })
  return new DOMParser().parseFromString(text, 'text/html')
}

test('what a conversation holds is text in the page, never part of it', () => {
  const evil = '<script>alert(1)</script>'
  const page = drawn({
    title: evil,
    messages: [
      row({ content: evil, role: 'user' }),
      row({ content: evil, toolName: evil, kind: 'tool_call' }),
    ],
  })
  expect(page.querySelector('script')).toBe(null)
  expect([page.title, page.querySelector('h1')?.textContent]).toEqual([`${evil} — VAVEDI`, evil])
  expect([...page.querySelectorAll('.content, pre')].map((one) => one.textContent)).toEqual([evil, evil])
  expect(page.querySelector('.gate')?.textContent).toContain('fake tests — <i>')
})

test('the busiest tool comes first, and how its calls went', () => {
  const failed = row({ kind: 'tool_result', toolName: 'edit', resultOk: false })
  // The second `edit` call has no result, so it counts as neither ok nor err. `read` and `find`
  // tie at one call and keep the order of the conversation.
  const page = drawn({ messages: [call('read'), call('edit'), failed, call('edit'), call('find')] })
  expect([...page.querySelectorAll('.chip')].map((chip) => chip.textContent)).toEqual([
    'edit ×2 · 0 ok · 1 err',
    'read ×1',
    'find ×1',
  ])
})

test('an answer names the model that gave it, and no other tag', () => {
  // `system-status` is the tag that commands put on their own replies, so it names no model.
  const messages = ['zai/glm-5', 'system-status', 'error'].map((model) => row({ model }))
  expect([...drawn({ messages }).querySelectorAll('.model')].map((one) => one.textContent)).toEqual([
    'zai/glm-5',
  ])
})

test('an Arabic page reads from the right, its tool texts from the left', () => {
  const page = drawn({ title: '', messages: [call('read')] }, 'ar')
  expect([page.documentElement.dir, page.querySelector('h1')?.textContent]).toEqual(['rtl', 'جلسة zurar'])
  expect(page.querySelector('pre')?.dir).toBe('ltr')
})
