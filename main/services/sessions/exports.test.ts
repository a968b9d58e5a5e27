/*
 * Saves sessions through the real store, exports them as Markdown and HTML, and compares the files
 * on disk with what is expected. The first two tests run without a window, so files land in the
 * exports folder; the last one fakes a window to reach the save dialog.
 */
import { readFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { beforeEach, expect, test, vi } from 'vitest'
import type { ChatMessage } from '../../../shared/session.ts'
import { sessionMarkdown } from '../../../shared/sessionMarkdown.ts'
import { tempFolder } from '../../../test/support/tempFolder.ts'
import { platform } from '../../platform/index.ts'
import { exportSessionHtml, exportSessionMarkdown, slugify } from './exports.ts'
import { load, save } from './store.ts'

let userData: string
// A new folder for each test, so the id 's' can be used again without meeting an earlier session.
beforeEach(() => {
  userData = tempFolder()
  vi.stubEnv('VAVEDI_TEST_USERDATA', userData)
})

/**
 * `given` is spread last and so wins over the defaults. The timestamp of 1000 ms is what appears
 * as 00:00:01 in the full Markdown.
 */
const row = (given: Partial<ChatMessage>): ChatMessage => ({
  id: `${given.content}`.slice(0, 9),
  role: 'assistant',
  content: '',
  timestamp: 1000,
  ...given,
})

/**
 * Each row brings an edge case: characters that HTML must escape, a picture held inline beside one
 * at an address, a result that contains a code fence and is too long for the short form, and
 * 'error' in place of a model's name.
 */
const messages = [
  row({ role: 'user', content: 'a < b & c', images: ['data:image/png;base64,AA', 'https://host/x.png'] }),
  row({ role: 'tool', kind: 'tool_call', toolName: 'read_file', content: '{}' }),
  row({ role: 'tool', kind: 'tool_result', resultOk: false, content: `\`\`\`\n${'x'.repeat(5000)}` }),
  row({ content: 'Done.', model: 'error' }),
]

test('the Markdown of a conversation, short and in full', async () => {
  await save({ id: 's', title: 'Fix: Login / OAuth!!', createdAt: 1000, model: 'custom/m', messages })
  const written = await exportSessionMarkdown('s')
  if (!written.ok) throw new Error(written.error)
  expect(dirname(written.path)).toBe(join(userData, 'exports'))
  expect(written.path).toMatch(/fix-login-oauth-\d{8}-\d{6}-[\da-f]{6}\.md$/)
  expect(readFileSync(written.path, 'utf8')).toBe(written.markdown)
  // The tool result is cut to 2000 characters: the three backticks and line break take 4, which
  // leaves 1996 of the 5000 x. Its fence has four backticks, since three would be closed by the
  // content's own.
  expect(written.markdown).toBe(`# Fix: Login / OAuth!!

- Session: \`s\`
- Created: 1970-01-01T00:00:01.000Z
- Model: custom/m
- Messages: 4

---

### user

a < b & c

---

### tool call — read_file

\`\`\`
{}
\`\`\`

---

### tool result (error)

\`\`\`\`
\`\`\`
${'x'.repeat(1996)}
…[truncated]
\`\`\`\`

---

### assistant

Done.
`)
  const session = await load('s')
  // Giving `exportedAt` brings the full form, with the export time, the model and a time for each
  // message. The empty title makes the `untitled` text step in.
  const full = session && sessionMarkdown({ ...session, title: '' }, { untitled: 'None', exportedAt: 2000 })
  expect(full).toMatch(/^# None\n.*\n- Exported: 1970-01-01T00:00:02.000Z\n/s)
  expect(full).toMatch(/### assistant _\(model: error\)_\n\n_1970-01-01T00:00:01.000Z_\n\nDone\.\n$/)
})

test('the page holds every text as text, whole, and nothing from elsewhere', async () => {
  await save({ id: 's', title: '<b>x</b>', messages })
  const written = await exportSessionHtml('s')
  if (!('path' in written)) throw new Error('not written')
  expect(dirname(written.path)).toBe(join(userData, 'exports'))
  const page = readFileSync(written.path, 'utf8')
  expect(page).toContain('<title>&lt;b&gt;x&lt;/b&gt; — VAVEDI session</title>')
  expect(page).toContain('<h1 dir="auto">&lt;b&gt;x&lt;/b&gt;</h1>')
  expect(page).toContain('a &lt; b &amp; c')
  expect(page).toContain('x'.repeat(5000))
  expect(page).toContain('RESULT · result · ERROR')
  expect(page).toContain('src="data:image/png;base64,AA"')
  // The picture at an https address must be gone. This session has neither workspace nor model,
  // and 'error' gets no model label.
  expect(page).not.toMatch(/https:|class="model"|<dt>(?:Workspace|Model)/)
})

test('with a window the user chooses the place, or none', async () => {
  await save({ id: 's', messages: [] })
  // Any object will do as the window, because the export just asks whether there is one. The
  // dialog then answers with a path the first time and with null, a cancel, the second.
  vi.spyOn(platform(), 'window').mockReturnValue({} as never)
  const path = join(userData, 'here.html')
  const choose = vi.spyOn(platform(), 'saveFile').mockResolvedValueOnce(path).mockResolvedValueOnce(null)
  expect(await exportSessionHtml('s')).toEqual({ ok: true, path })
  expect(choose.mock.lastCall?.[1]).toMatch(/varova-session-\d{8}-\d{6}\.html$/)
  expect(readFileSync(path, 'utf8')).toContain('(empty transcript)')
  expect(await exportSessionHtml('s')).toEqual({ ok: false, canceled: true })
  expect(await exportSessionHtml('none')).toEqual({ ok: false, error: 'SESSION_NOT_FOUND' })
  // No character here is in a-z or 0-9, so the whole title turns into one hyphen, which is trimmed
  // away.
  expect(slugify('مرحبا')).toBe('session')
})
