/** Whatever takes letters: fields, the code editor, and lists that are searched by typing. */
const TYPED_INTO =
  'input, textarea, select, [contenteditable]:not([contenteditable="false"]), .monaco-editor, [role="menu"], [role="listbox"]'

export const isTyping = (target: EventTarget | null): boolean =>
  target instanceof Element && target.closest(TYPED_INTO) !== null

/**
 * Whether the user is in the middle of a text. What asks for attention then must neither take the focus nor the next
 * keys for answers. Editor and terminal keep their text elsewhere than in the element that has the focus.
 */
export const isWriting = (active: Element | null): boolean =>
  hasText(active) || Boolean(active?.closest('.monaco-editor, .xterm'))

const hasText = (element: Element | null): boolean =>
  (element instanceof HTMLTextAreaElement || element instanceof HTMLInputElement) && element.value !== ''

/** Someone who has typed nothing for so long has seen what asks. */
export const PAUSE_MS = 800

/** Calls once, as soon as nobody has pressed a key for a while. Gives back the function that forgets it. */
export function afterPause(then: () => void): () => void {
  const begin = () => setTimeout(end, PAUSE_MS)
  let timer = begin()
  function wait(): void {
    clearTimeout(timer)
    timer = begin()
  }
  function forget(): void {
    clearTimeout(timer)
    removeEventListener('keydown', wait, true)
  }
  function end(): void {
    forget()
    then()
  }
  addEventListener('keydown', wait, true)
  return forget
}
