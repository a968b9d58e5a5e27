/*
 * Tests the editor's inline help, from its pure helpers up to the rendered widget. A fake bridge
 * gives the model's answers, and its recorded calls show what was asked, or that nothing was.
 * Completions go through a hand-made registration that keeps the provider for direct questions,
 * while the widget gets a view with a few methods. The spy for edits is shared, so it is cleared
 * before each test.
 */
import { act, fireEvent, render, screen } from '@testing-library/react'
import type { editor, languages, Position } from 'monaco-editor/editor'
import { beforeEach, expect, test, vi } from 'vitest'
import type { CompletionReply } from '../../../../shared/bridge/models.ts'
import { openConversation } from '../../../../test/support/page/conversation.ts'
import { fakeBridge } from '../../../../test/support/page/fakeBridge.ts'
import type { CodeView } from '../CodeEditor.tsx'
import { inlineCompletionProvider } from './completion.ts'
import { InlineEditWidget } from './InlineEditWidget.tsx'
import { placeWidget } from './placement.ts'
import { stripCodeFence } from './stripCodeFence.ts'
import { withLastBreak } from './useTarget.ts'

// The second answer also loses its trailing blank line to `trimEnd`. In the third, words stand
// before the fence, so the pattern, tied to the start, does not match and the answer stays whole.
// The last keeps its indentation.
test.each([
  ['```ts\nconst a = 1\n```', 'const a = 1'],
  ['\n```\r\na\r\n\r\n```\n', 'a'],
  ['Here it is:\n```\na\n```', 'Here it is:\n```\na\n```'],
  ['  a', '  a'],
])('%j without its fence is %j', (answer, code) => {
  expect(stripCodeFence(answer)).toBe(code)
})

test('the widget stands below its line, else above it, and never outside', () => {
  const editor = { width: 640, height: 420 }
  const widget = { width: 460, height: 92 }
  // Below is 100 + 23 + 6 = 129, and 129 + 92 = 221 is within 420 - 8.
  expect(placeWidget({ top: 100, left: 60, height: 23 }, editor, widget)).toEqual({ top: 129, left: 60 })
  // Below would end at 409 + 92 = 501, past 412, so it goes above: 380 - 92 - 6 = 282. Its left is
  // held at 640 - 460 - 10 = 170.
  expect(placeWidget({ top: 380, left: 600, height: 23 }, editor, widget)).toEqual({ top: 282, left: 170 })
  // Neither side has room here: above would be 40 - 92 - 6 = -58, and left -270. The lower bounds
  // 4 and 10 win.
  expect(placeWidget({ top: 40, left: 0, height: 23 }, { width: 200, height: 90 }, widget)).toEqual({
    top: 4,
    left: 10,
  })
})

// The old text decides: a break is added only if it ended with one and the new text does not.
test('whole lines stay whole lines', () => {
  expect(withLastBreak('a', 'x\ny\n')).toBe('a\n')
  expect(withLastBreak('a\n', 'x\n')).toBe('a\n')
  expect(withLastBreak('a', 'x')).toBe('a')
})

/** The provider, and a way to ask it as the editor does: behind the text, and with more text after the cursor. */
function completions(isEnabled = () => true) {
  let provider: languages.InlineCompletionsProvider | undefined
  const model = (before: string, after: string, path: string) =>
    ({
      uri: { path },
      getValue: () => before + after,
      getValueLength: () => before.length + after.length,
      // The offset ignores the position it is given, so the cursor below matters only for the
      // range of the suggestion.
      getOffsetAt: () => before.length,
    }) as unknown as editor.ITextModel
  // The provider compares this with the asked model by identity. Left at null, it makes a question
  // count as one from another editor.
  let shown: editor.ITextModel | null = null
  const registered = inlineCompletionProvider(
    {
      registerInlineCompletionsProvider(_, given) {
        provider = given
        return { dispose() {} }
      },
    },
    { getModel: () => shown as editor.ITextModel },
    isEnabled,
  )
  return {
    dispose: registered.dispose,
    async ask(before: string, after = '', isShown = true, path = '/w/a.ts') {
      const asked = model(before, after, path)
      if (isShown) shown = asked
      const cursor = { lineNumber: 1, column: 9 } as Position
      // The two records that it gets beside them say nothing to it.
      const answer = await provider?.provideInlineCompletions(asked, cursor, null as never, null as never)
      return answer?.items.map(({ insertText }) => insertText)
    },
  }
}

test('a completion is asked for with what stands around the cursor', async () => {
  fakeBridge.answer({ aiComplete: () => ({ ok: true, text: '```ts\ntotal\n```' }) })
  expect(await completions().ask('x'.repeat(3000), 'y'.repeat(600))).toEqual(['total'])
  const [[question]] = fakeBridge.calls('aiComplete') as unknown as [[{ context: string; maxTokens: number }]]
  // Of the 3000 characters before the cursor the last 2000 go along, of the 600 after it the first
  // 500.
  expect(question.context).toBe(`${'x'.repeat(2000)}<CURSOR>${'y'.repeat(500)}`)
  expect(question.maxTokens).toBe(96)
})

test('nothing is asked for blank, long, secret or other texts, nor when it is switched off', async () => {
  fakeBridge.answer({ aiComplete: () => ({ ok: true, text: 'total' }) })
  const { ask } = completions()
  expect(await ask('  \n', '\n')).toEqual([])
  // The limit is 200 * 1024 = 204,800 characters, so this is one too many.
  expect(await ask('x'.repeat(204_801))).toEqual([])
  expect(await ask('const', '', false)).toEqual([])
  expect(await ask('TOKEN=', '', true, '/w/.env')).toEqual([])
  expect(await completions(() => false).ask('const')).toEqual([])
  // An empty list could also come from a dropped answer; only the calls prove that no question
  // went out.
  expect(fakeBridge.calls('aiComplete')).toEqual([])
})

test('only the newest answer counts, and none after the end', async () => {
  const answers: ((reply: CompletionReply) => void)[] = []
  fakeBridge.answer({ aiComplete: () => new Promise((resolve) => answers.push(resolve)) })
  const { ask, dispose } = completions()
  const asked = [ask('c'), ask('co'), ask('con')]
  // All three must have reached the bridge, or `answers[1]?.` would skip silently and the wait
  // below would never end.
  await vi.waitFor(() => expect(answers).toHaveLength(3))
  answers[1]?.({ ok: true, text: 'second' })
  answers[0]?.({ ok: true, text: 'first' })
  // The third question has raised the counter to 3, so answers 1 and 2 are stale in whatever order
  // they come. The third is still open and must not be awaited yet.
  expect(await Promise.all(asked.slice(0, 2))).toEqual([[], []])
  // This raises the counter once more, which makes even the newest question stale.
  dispose()
  answers[2]?.({ ok: true, text: 'third' })
  expect(await asked[2]).toEqual([])
})

const edits = vi.fn()
const nothing = () => ({ dispose() {} })
const range = { startLineNumber: 1, startColumn: 1, endLineNumber: 3, endColumn: 1 }
const view = {
  // To `usePlacement`, null means that the line is out of sight, so the place stays as it was.
  getScrolledVisiblePosition: () => null,
  getLayoutInfo: () => ({ width: 640, height: 420 }),
  onDidScrollChange: nothing,
  onDidLayoutChange: nothing,
  // The agent has written a line above it meanwhile.
  createDecorationsCollection: () => ({ getRange: () => 'one line below', clear() {} }),
  pushUndoStop() {},
  executeEdits: edits,
  focus() {},
} as unknown as CodeView

function openWidget(path = '/w/a.ts') {
  const close = vi.fn()
  const request = { seq: 1, range, selection: 'a\nb\n', path }
  const { unmount } = render(<InlineEditWidget view={view} request={request} onClose={close} />)
  const instruct = (text: string) =>
    act(async () => {
      const field = screen.getByPlaceholderText('Describe the change…')
      fireEvent.change(field, { target: { value: text } })
      fireEvent.keyDown(field, { key: 'Enter' })
    })
  return { close, unmount, instruct }
}

beforeEach(() => {
  openConversation()
  edits.mockClear()
})

test('an instruction is kept when it fails, and its result replaces the code', async () => {
  fakeBridge.answer({ aiComplete: () => ({ ok: false, error: 'No key for this model.' }) })
  const { close, instruct } = openWidget()
  await instruct('  ')
  expect(fakeBridge.called()).toEqual([])
  await instruct('add types')
  expect(screen.getByRole('alert').textContent).toBe('No key for this model.')
  expect(screen.getByDisplayValue('add types')).toBeTruthy()

  fakeBridge.answer({ aiComplete: () => ({ ok: true, text: '```ts\nA\nB\n```' }) })
  await instruct('add types')
  // The failed attempt was recorded too, so the last call is the one to look at.
  expect(fakeBridge.calls('aiComplete').at(-1)).toEqual([
    {
      prompt: 'add types\n\nSelected code:\n```typescript\na\nb\n\n```',
      context: 'a\nb\n',
      maxTokens: 1024,
    },
  ])
  fireEvent.click(screen.getByRole('button', { name: 'Apply' }))
  // Stripping the fence leaves `A\nB`; the break returns because the selection ended with one. The
  // target is what the mark reports, not the range of the request.
  expect(edits).toHaveBeenCalledWith('varova-inline-edit', [{ range: 'one line below', text: 'A\nB\n' }])
  expect(close).toHaveBeenCalled()
})

test('the text of a secret file goes to no model', async () => {
  const { instruct } = openWidget('/w/.env')
  await instruct('sort them')
  expect(screen.getByRole('alert').textContent).toMatch(/^This file holds secrets/)
  expect(fakeBridge.called()).toEqual([])
})

test('Escape ends it while the model works, and the late answer changes nothing', async () => {
  // Filled once the bridge is asked, so the test decides when the model answers.
  let answer = (_: CompletionReply) => {}
  fakeBridge.answer({
    aiComplete: () =>
      new Promise<CompletionReply>((resolve) => {
        answer = resolve
      }),
  })
  const { close, unmount, instruct } = openWidget()
  await instruct('add types')
  expect(screen.getByRole('status').textContent).toBe('Generating…')
  fireEvent.keyDown(document.body, { key: 'Escape' })
  expect(close).toHaveBeenCalledOnce()
  // `close` is a mock and removes nothing, so the test takes the widget away itself.
  unmount()
  await act(async () => answer({ ok: true, text: 'late' }))
  expect(edits).not.toHaveBeenCalled()
})
