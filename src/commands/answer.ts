import { addTexts } from '../i18n/dictionary.ts'
import answers from '../i18n/tables/answers.json'
import { isolated, makeTranslator } from '../i18n/translator.ts'
import type { AppStore } from '../store/appStore.ts'
import type { CapabilityPanel } from '../store/state/conversation.ts'

addTexts(answers)

// Commands take a while, and answer in the conversation that they were typed in. Nobody is followed into another one.
export const isStillHere = ({ session, now }: AppStore): boolean => now().session?.id === session?.id

/**
 * Says something about the work. The model reads it with the conversation. Tests that fail are such an answer too: the
 * tag "error" would call it a broken request, and keep it from the model.
 */
export function reply(store: AppStore, text: string, tag?: string): void {
  if (isStillHere(store)) store.now().appendReplyRow(text, tag)
}

/** The same, and as a notice. */
export function replyAndNotify(store: AppStore, text: string): void {
  reply(store, text, 'system-status')
  store.now().notify(text)
}

type Panel = Pick<CapabilityPanel, 'title' | 'kind' | 'text'>

/** Puts the whole of an answer above the composer, and its title into a notice. */
export function showPanel(store: AppStore, panel: Panel, notice = panel.title): void {
  if (isStillHere(store)) store.now().showCapabilityPanel(panel)
  store.now().notify(notice)
}

/** Tells something about the program, in the conversation as well. No model reads it. */
export function showAside(store: AppStore, panel: Panel): void {
  if (isStillHere(store)) store.now().appendAside(panel.text, 'system-status')
  showPanel(store, panel)
}

/** A command, a path or an id inside a text of the user's language. */
export const inserted = ({ settings }: AppStore, text: string): string =>
  settings.language === 'ar' ? isolated(text) : text

export const wordsOf = ({ settings }: AppStore) => makeTranslator(settings.language)
