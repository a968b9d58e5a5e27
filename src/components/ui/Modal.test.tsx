/*
 * Checks through the DOM who holds the focus and which dialog answers a key or a press of the
 * mouse. Time is faked, because a dialog takes the focus only in the next frame or after a pause;
 * a test that needs it there lets the clock run first. Keys go to whatever has the focus, so the
 * result of one press decides where the next one lands.
 */
import { act, fireEvent, render, screen } from '@testing-library/react'
import { type ReactNode, useState } from 'react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { Modal } from './Modal.tsx'

/**
 * False once a listener has cancelled the default action, true while the browser may still do its
 * own.
 */
const press = (key: string, shiftKey = false) =>
  fireEvent.keyDown(document.activeElement ?? document.body, { key, shiftKey })
const focused = () => document.activeElement?.textContent
/**
 * A faked frame is due within 16 ms, so 20 ms are enough for the one in which the dialog takes the
 * focus.
 */
const nextFrame = () => act(() => vi.advanceTimersByTime(20))

// Nothing is laid out in tests; a dialog skips what is not.
beforeEach(() => {
  vi.useFakeTimers()
  vi.spyOn(HTMLElement.prototype, 'offsetParent', 'get').mockReturnValue(document.body)
})
afterEach(() => vi.useRealTimers())

/**
 * The children stand inside the dialog, so an Opener within an Opener opens one dialog out of
 * another. The button with `tabIndex` -1 comes after the last stop: a Tab that counted it would
 * wrap one button too late.
 */
function Opener({ name, children }: { name: string; children?: ReactNode }) {
  const [open, setOpen] = useState(false)
  return (
    <>
      <button type="button" onClick={() => setOpen(true)}>
        open {name}
      </button>
      <Modal open={open} onClose={() => setOpen(false)} title={name}>
        {children}
        <button type="button">last of {name}</button>
        <button type="button" tabIndex={-1}>
          beside it, for the mouse
        </button>
      </Modal>
    </>
  )
}

function openWith(button: string) {
  const opener = screen.getByText(button)
  // `fireEvent.click` moves no focus, and the dialog gives it back to whoever had it when it was
  // first drawn.
  opener.focus()
  fireEvent.click(opener)
  nextFrame()
}

test('of two dialogs only the upper one answers the keys, and each gives the focus back', () => {
  render(
    <Opener name="lower">
      <Opener name="upper" />
    </Opener>,
  )
  openWith('open lower')
  openWith('open upper')
  expect(document.activeElement).toBe(screen.getByRole('dialog', { name: 'upper' }))

  // The panel itself has the focus here, and going back from it counts as leaving, so it wraps to
  // the last stop.
  press('Tab', true)
  expect(focused()).toBe('last of upper')
  press('Tab')
  expect(document.activeElement?.getAttribute('aria-label')).toBe('Close')

  press('Escape')
  expect(screen.queryByRole('dialog', { name: 'upper' })).toBeNull()
  expect(focused()).toBe('open upper')
  // The focus is back inside the lower dialog, whose turn it is now.
  press('Escape')
  expect(screen.queryByRole('dialog')).toBeNull()
  expect(focused()).toBe('open lower')
})

test('the mark of a drawing gets the focus back, too', () => {
  const window = (open: boolean) => (
    <>
      <svg role="img" aria-label="map">
        <text tabIndex={-1}>node</text>
      </svg>
      <Modal open={open} onClose={() => {}} title="node">
        about it
      </Modal>
    </>
  )
  const { rerender } = render(window(false))
  // Has to come before the dialog is drawn, which is when it notes the owner of the focus.
  screen.getByText('node').focus()
  rerender(window(true))
  nextFrame()
  expect(focused()).not.toBe('node')
  rerender(window(false))
  expect(focused()).toBe('node')
})

test('a focus outside is brought in; a code editor keeps its Tab', () => {
  render(
    <>
      <button type="button">outside</button>
      <Modal open onClose={vi.fn()} title="">
        <div className="monaco-editor">
          <textarea />
        </div>
      </Modal>
    </>,
  )
  screen.getByText('outside').focus()
  press('Tab')
  expect(document.activeElement?.getAttribute('aria-label')).toBe('Close')
  // The editor's field is the last stop of the panel, where Tab would otherwise wrap to the close
  // button.
  screen.getByRole('textbox').focus()
  expect(press('Tab')).toBe(true)
  expect(document.activeElement).toBe(screen.getByRole('textbox'))
})

test('only a press on the scrim itself closes', () => {
  const onClose = vi.fn()
  render(
    <Modal open onClose={onClose} title={<b>Delete {3} files</b>}>
      text
    </Modal>,
  )
  const dialog = screen.getByRole('dialog', { name: 'Delete 3 files' })
  // The press bubbles up to the scrim, but its target is the dialog, so it does not count.
  fireEvent.mouseDown(dialog)
  expect(onClose).not.toHaveBeenCalled()
  fireEvent.mouseDown(dialog.parentElement ?? dialog)
  expect(onClose).toHaveBeenCalledOnce()
})

test('a dialog that nobody has called for leaves a writer the focus and the keys until a pause', () => {
  const onClose = vi.fn()
  render(<textarea defaultValue="half a sen" />)
  const text = screen.getByRole('textbox')
  text.focus()
  render(
    <Modal open isUncalled onClose={onClose} title="">
      text
    </Modal>,
  )
  // Three waits of 700 ms make 2100 ms, far more than the 800 below: it is the time since the last
  // key that counts, not the time since the dialog came.
  for (const key of ['t', 'Escape', 'e']) {
    act(() => vi.advanceTimersByTime(700))
    expect(press(key)).toBe(true)
  }
  expect(document.activeElement).toBe(text)
  expect(onClose).not.toHaveBeenCalled()

  act(() => vi.advanceTimersByTime(800))
  expect(document.activeElement).toBe(screen.getByRole('dialog'))
  press('Escape')
  expect(onClose).toHaveBeenCalledOnce()
})
