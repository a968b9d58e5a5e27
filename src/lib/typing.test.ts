import { expect, test } from 'vitest'
import { isWriting } from './typing.ts'

// Where the editor and the terminal have the focus, no text can be seen.
test.each([
  ['<textarea>half a sen</textarea>', true],
  ['<textarea></textarea>', false],
  ['<div class="monaco-editor"><div tabindex="0"></div></div>', true],
  ['<div class="xterm"><textarea></textarea></div>', true],
  ['<button></button>', false],
])('with the focus in %s, someone writes: %s', (html, writes) => {
  document.body.innerHTML = html
  document.body.querySelector<HTMLElement>('textarea, [tabindex], button')?.focus()
  expect(isWriting(document.activeElement)).toBe(writes)
})
