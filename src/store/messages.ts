import { isRecord } from '../../shared/base/isRecord.ts'
import { typedCommand } from '../commands/find.ts'
import { runCommand } from '../commands/run.ts'
import type { Slice } from './appStore.ts'
import { ask, bridgeCallOr } from './bridge.ts'
import { appendUserRow, closeTrailingStream } from './events/rows.ts'
import { flushStream } from './run/stream.ts'
import { tell } from './tell.ts'

export interface MessageActions {
  /**
   * Sends what the user has typed: to the working agent's queue, to a command, or as the message that starts a run.
   * `shown` is a short form that may name the conversation.
   */
  sendMessage(text: string, images?: string[], shown?: string): Promise<void>
  /** Gives the working agent an instruction on its way. */
  sendSteer(text: string): Promise<void>
  /** Takes the chip away. The engine has the message already, and delivers it. */
  dismissQueued(index: number): void
}

const TITLE_LENGTH = 48

export const messageSlice: Slice<MessageActions> = (set, get) => {
  return {
    async sendMessage(typed, images = [], shown = '') {
      const text = typed.trim()
      if (!text && images.length === 0) return
      void suggestFlow(text)
      if (get().running) return queueMessage(text)
      const command = typedCommand(text)
      if (command) return runCommand(command.id, get(), command.argument)

      const { session, artifactComments } = get()
      if (!session) return
      const isFirst = session.messages.length === 0
      const title = isFirst && session.title ? titleOf(shown.trim() || text || session.title) : session.title
      const messages = appendUserRow(session.messages, {
        content: text + feedbackOf(artifactComments),
        ...(images.length > 0 && { images }),
      })
      const { provider, model } = get().settings.model
      set({
        session: { ...session, title, model: `${provider}/${model}`, messages },
        artifactComments: [],
      })
      get().resetProofForTurn()
      await get().runAgent('chat')
    },

    async sendSteer(typed) {
      const text = typed.trim()
      const { session, running } = get()
      if (!text || !session || !running) return
      try {
        await ask('agentSteer', session.id, text)
        if (get().session?.id === session.id) set({ steerPending: true })
      } catch {
        tell(get, 'Steer failed', 'تعذّر إرسال التوجيه')
      }
    },

    dismissQueued: (index) =>
      set((s) => ({
        queuedItems: s.queuedItems.filter((_, at) => at !== index),
        queuedCount: Math.max(0, s.queuedCount - 1),
      })),
  }

  /** A prompt that comes again and again could become a flow. */
  async function suggestFlow(text: string): Promise<void> {
    const id = get().session?.id
    const hit = await bridgeCallOr('flowsHit', null, text)
    if (isRecord(hit) && hit.suggest === true && get().session?.id === id) set({ flowSuggest: { text } })
  }

  /** The engine takes the message up with its next turn. Commands wait for nobody: they are not for a working agent. */
  async function queueMessage(text: string): Promise<void> {
    const id = get().session?.id
    if (!id || text.startsWith('/')) return
    try {
      await ask('queueSend', id, text)
    } catch {
      return tell(get, 'Could not queue the message', 'تعذّر إضافة الرسالة للطابور')
    }
    // Below all that was streamed before it.
    flushStream()
    set(({ session, queuedItems, queuedCount, heldRows }) => {
      if (session?.id !== id) return {}
      const messages = appendUserRow(closeTrailingStream(session.messages), {
        content: text,
        model: 'queued',
      })
      return {
        session: { ...session, messages },
        queuedItems: [...queuedItems, text],
        queuedCount: queuedCount + 1,
        heldRows: [...heldRows, ...messages.slice(-1).map(({ id }) => id)],
      }
    })
    get().persistSession()
  }
}

const titleOf = (text: string): string =>
  text.length > TITLE_LENGTH ? `${text.slice(0, TITLE_LENGTH)}…` : text

const feedbackOf = (comments: string[]): string =>
  comments.length === 0
    ? ''
    : `\n\n[artifact feedback]\n${comments.map((comment, at) => `${at + 1}. ${comment}`).join('\n')}`
