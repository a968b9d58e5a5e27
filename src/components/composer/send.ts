import { isSentIntoRun, isTyped } from '../../../shared/run/rows.ts'
import type { ChatMessage } from '../../../shared/session.ts'
import { commandOf } from '../../commands/find.ts'
import { COMMANDS } from '../../commands/table.ts'
import { makeTranslator } from '../../i18n/translator.ts'
import { useAppStore } from '../../store/appStore.ts'
import { fillDraft, returnDraft, takeDraft, useDraft } from '../../store/conversation/draft.ts'

const store = useAppStore.getState

/** Sends what is written. During a run it waits in the agent's queue, which takes text alone. */
export async function sendDraft(): Promise<void> {
  const { text, images } = useDraft.getState()
  const { running, session, settings, notify, newSession, sendMessage } = store()
  const t = makeTranslator(settings.language)
  const typed = text.trim()
  if (!typed && (running || images.length === 0)) return
  // A working agent takes no commands, and what it doesn't take must not be lost.
  if (running && typed.startsWith('/')) return notify(t('slash.continue.busy'))
  const draft = takeDraft({ images: !running && takesImages(typed) })
  if (!session) await newSession()
  if (!(await sendMessage(typed || t('chat.imagesOnly'), draft.images))) returnDraft(draft)
}

/** Most commands have no use for pictures, and leave them for the next message. */
function takesImages(typed: string): boolean {
  const command = commandOf(typed)
  return !command || COMMANDS[command.id].takesImages === true
}

/** Sends a command by its word alone. What a working agent does not take stays in the field. */
export function sendWord(word: string): void {
  fillDraft(word)
  void sendDraft()
}

/** Gives the working agent an instruction on its way. */
export async function steerWithDraft(): Promise<void> {
  if (!useDraft.getState().text.trim() || !store().running) return
  const draft = takeDraft({ images: false })
  if (!(await store().sendSteer(draft.text))) returnDraft(draft)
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
