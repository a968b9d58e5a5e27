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
