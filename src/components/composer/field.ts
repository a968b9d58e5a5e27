import { setDraftText, useDraft } from '../../store/conversation/draft.ts'

/** The field that the user writes in, while it is on the page. The menus and buttons around it write there too. */
let field: HTMLTextAreaElement | null = null

export const setField = (element: HTMLTextAreaElement | null): void => {
  field = element
}

export const focusField = (): void => field?.focus()

/** Where one would go on writing, once the field shows what has been put in. */
export function focusEnd(): void {
  requestAnimationFrame(() => placeCaret(useDraft.getState().text.length))
}

/** In place of what is selected, set off from the words around it. */
export function writeAtCaret(words: string): void {
  const { text } = useDraft.getState()
  const before = text.slice(0, field?.selectionStart ?? text.length)
  const after = text.slice(field?.selectionEnd ?? text.length)
  const written = before + (/\S$/.test(before) ? ' ' : '') + words
  setDraftText(written + (/^\S/.test(after) ? ' ' : '') + after)
  requestAnimationFrame(() => placeCaret(written.length))
}

/** The focus stays in the field while a menu is open, so the field says which row is meant. */
export function pointAt(rowId: string | null): void {
  if (rowId) field?.setAttribute('aria-activedescendant', rowId)
  else field?.removeAttribute('aria-activedescendant')
}

function placeCaret(at: number): void {
  field?.focus()
  field?.setSelectionRange(at, at)
}
