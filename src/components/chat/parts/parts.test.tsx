/*
 * Renders the parts of a chat row and checks them as a user meets them: by their text, clicks and
 * keys. The feedback tests answer the bridge's dnaFeedback with a fake and then look at the calls
 * it received or at the notice in the store.
 */
import { act, fireEvent, render, screen, waitFor } from '@testing-library/react'
import { expect, test, vi } from 'vitest'
import { fakeBridge } from '../../../../test/support/page/fakeBridge.ts'
import { useAppStore } from '../../../store/appStore.ts'
import { ErrorNotice } from './ErrorNotice.tsx'
import { ImageStrip } from './ImageStrip.tsx'
import { MessageActions } from './MessageActions.tsx'
import { NoticeRow } from './NoticeRow.tsx'

test('an error card names the error, its code and the way on', () => {
  const onRetry = vi.fn()
  // The row has no code, so its words decide. The kind and the chip come from the 429 in the raw
  // text, while the detail shows only the message inside the JSON.
  const content = '{"message":"Please wait (429)"}'
  render(<ErrorNotice row={{ id: '1', role: 'assistant', content, timestamp: 1 }} onRetry={onRetry} />)
  const card = screen.getByTestId('app-error-notice')
  expect(card.dataset.kind).toBe('rateLimit')
  expect(card.querySelector('code')?.textContent).toBe('429')
  fireEvent.click(screen.getByText('Retry'))
  expect(onRetry).toHaveBeenCalledOnce()
  fireEvent.click(screen.getByText('Details'))
  expect(screen.getByText('Please wait (429)')).toBeTruthy()
})

test('the code of a failure decides, not its words', () => {
  const row = { id: '1', role: 'assistant', model: 'error', timestamp: 1 } as const
  // By its words this would be an 'auth' error, since 401 matches that pattern. The card must
  // follow `code` instead.
  const content = 'Model not found (404): network-401.'
  render(<ErrorNotice row={{ ...row, content, code: 'not_found' }} />)
  expect(screen.getByText('Unknown model')).toBeTruthy()
})

// The expected text is tag and body run together, as textContent puts nothing between them. A mode
// shows its stamp in place of the label, and a kind without a label, like 'budget', falls back to
// the system's.
test.each([
  ['verify', '[verify] all green', 'VERIFYall green'],
  ['mode', 'Plan mode — read only', 'PLANPlan mode — read only'],
  ['budget', 'Half is used', 'SYSTEMHalf is used'],
  [undefined, 'Ready', 'SYSTEMReady'],
])('a notice of kind %s', (kind, content, text) => {
  const { container } = render(<NoticeRow kind={kind} content={content} />)
  expect(container.textContent).toBe(text)
})

/**
 * An empty context still brings the rating buttons, because MessageActions leaves them out only
 * for undefined.
 */
const rate = (context: string) =>
  render(<MessageActions onCopy={() => {}} copied={false} feedbackContext={context} />)
/**
 * Falls back to the body to spare the callers a null check; a missing button then shows up as a
 * failed expectation.
 */
const thumb = (kind: string) =>
  document.querySelector<HTMLButtonElement>(`[data-kind=${kind}]`) ?? document.body

test('feedback without a note says what it is about, and rules out its opposite', async () => {
  fakeBridge.answer({ dnaFeedback: () => ({ ok: true }) })
  const context = 'a'.repeat(70)
  rate(context)
  fireEvent.click(thumb('praise'))
  const note = screen.getByRole('textbox')
  expect(document.activeElement).toBe(note)
  // While an input method is composing, Enter accepts the word and must not send the note.
  fireEvent.keyDown(note, { key: 'Enter', isComposing: true })
  expect(fakeBridge.calls('dnaFeedback')).toEqual([])
  fireEvent.keyDown(note, { key: 'Enter' })
  await screen.findByText('Recorded')
  // The context of 70 characters is quoted up to 60 and an ellipsis, yet it goes along in full as
  // the third argument.
  const said = `Good answer — keep this approach — "${'a'.repeat(60)}…"`
  expect(fakeBridge.calls('dnaFeedback')).toEqual([['praise', said, context]])
  expect(thumb('correction')).toHaveProperty('disabled', true)
  // Once recorded, a click on the same thumb must not open the note again.
  fireEvent.click(thumb('praise'))
  expect(screen.queryByRole('textbox')).toBeNull()
})

test('refused feedback keeps its note', async () => {
  fakeBridge.answer({ dnaFeedback: () => ({ ok: false }) })
  rate('')
  fireEvent.click(thumb('correction'))
  fireEvent.change(screen.getByRole('textbox'), { target: { value: 'Shorter' } })
  fireEvent.keyDown(screen.getByRole('textbox'), { key: 'Enter' })
  // The refusal arrives asynchronously, so the note is checked only after the store holds the
  // notice.
  await waitFor(() => expect(useAppStore.getState().notice).toBe('Could not record the feedback'))
  expect(screen.getByRole<HTMLInputElement>('textbox').value).toBe('Shorter')
  fireEvent.keyDown(screen.getByRole('textbox'), { key: 'Escape' })
  expect(screen.queryByRole('textbox')).toBeNull()
})

test('an image opens over the page and closes by Escape', () => {
  const onKey = vi.fn()
  // Listens on the window, where a key pressed in the body would bubble to. It must stay silent,
  // so that the Escape that closes the image does nothing else on the page.
  addEventListener('keydown', onKey)
  render(<ImageStrip items={[{ src: '/w/a b.png', filename: 'a b.png', isPath: true }]} />)
  fireEvent.click(screen.getByLabelText('Open full size · a b.png'))
  const dialog = screen.getByRole('dialog')
  // The whole path is encoded, slashes included, so that it stays one query value.
  expect(dialog.querySelector('img')?.getAttribute('src')).toBe('/local-image?path=%2Fw%2Fa%20b.png')
  act(() => void fireEvent.keyDown(document.body, { key: 'Escape' }))
  expect(screen.queryByRole('dialog')).toBeNull()
  expect(onKey).not.toHaveBeenCalled()
  removeEventListener('keydown', onKey)
})
