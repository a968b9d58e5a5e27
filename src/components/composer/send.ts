import { isSentIntoRun, isTyped } from '../../../shared/run/rows.ts'
import type { ChatMessage } from '../../../shared/session.ts'
import { makeTranslator } from '../../i18n/translator.ts'
import { useAppStore } from '../../store/appStore.ts'
import { setDraftText, useDraft } from '../../store/draft.ts'

const store = useAppStore.getState

/** Sends what is written. During a run it waits in the agent's queue, which takes text alone. */
export async function sendDraft(): Promise<void> {
  const { text, images } = useDraft.getState()
  const { running, session, settings, notify, newSession, sendMessage } = store()
  const t = makeTranslator(settings.language)
  const typed = text.trim()
  if (running) {
    if (!typed) return
    // A working agent takes no commands, and what it doesn't take must not be lost.
    if (typed.startsWith('/')) return notify(t('slash.continue.busy'))
    setDraftText('')
    return sendMessage(typed)
  }
  if (!typed && images.length === 0) return
  useDraft.setState({ text: '', images: [] })
  if (!session) await newSession()
  await sendMessage(typed || t('chat.imagesOnly'), images)
}

/** Gives the working agent an instruction on its way. */
export async function steerWithDraft(): Promise<void> {
  const typed = useDraft.getState().text.trim()
  if (!typed || !store().running) return
  setDraftText('')
  await store().sendSteer(typed)
}

export async function stopRun(): Promise<void> {
  const { settings, notify, abortAgent } = store()
  notify(makeTranslator(settings.language)('chat.stopping'))
  await abortAgent()
}

/** The user's last message, as long as nobody has answered it. */
export function unansweredPrompt(rows: readonly ChatMessage[]): string | undefined {
  const last = rows.findLast((row) => !isSentIntoRun(row))
  return last && isTyped(last) ? last.content : undefined
}
