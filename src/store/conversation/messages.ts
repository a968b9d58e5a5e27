import { isRecord } from '../../../shared/base/isRecord.ts'
import { isTyped } from '../../../shared/run/rows.ts'
import { commandOf } from '../../commands/find.ts'
import { runTyped } from '../../commands/run.ts'
import type { Slice } from '../appStore.ts'
import { ask, bridgeCall, bridgeCallOr } from '../bridge.ts'
import { appendUserRow, withRows } from '../events/rows.ts'
import { flushStream } from '../run/stream.ts'
import { tell } from '../tell.ts'
import { waitingIn } from './sessionRecord.ts'

export interface MessageActions {
  /**
   * Sends what the user has typed: to the working agent's queue, to a command, or as the message that starts a run.
   * `shown` is a short form that may name the conversation. False when it could not be sent: the user knows why, and
   * should find the text where it was written.
   */
  sendMessage(text: string, images?: string[], shown?: string): Promise<boolean>
  /** Gives the working agent an instruction on its way. False as above. */
  sendSteer(text: string): Promise<boolean>
  /** Shows what the user has sent from elsewhere. The engine has it already. */
  messageQueued(message: { sessionId: string; text: string }): void
  /** Takes back a message that waits for the agent. */
  dismissQueued(index: number): Promise<void>
}

const TITLE_LENGTH = 48

export const messageSlice: Slice<MessageActions> = (set, get) => {
  return {
    async sendMessage(typed, images = [], shown = '') {
      const text = typed.trim()
      if (!text && images.length === 0) return false
      const { running, session, isNamed, artifactComments, workspace } = get()
      const command = running ? undefined : commandOf(text)
      if (!running && !command && !(session && get().modelForRun())) return false
      void suggestFlow(text)
      if (running) return queueMessage(text)
      if (command) return runTyped(command, get(), images)
      if (!session) return false
      // A command such as "/commit" says nothing of what the conversation is about.
      const isFirst = !session.messages.some((row) => isTyped(row) && !commandOf(row.content))
      const title = isFirst && !isNamed ? titleOf(shown.trim() || text || session.title) : session.title
      const messages = appendUserRow(session.messages, {
        content: text + feedbackOf(artifactComments),
        ...(images.length > 0 && { images }),
      })
      const { provider, model } = get().settings.model
      set({
        session: { ...session, title, workspace, model: `${provider}/${model}`, messages },
        artifactComments: [],
      })
      get().resetProofForTurn()
      await get().runAgent('chat')
      return true
    },

    async sendSteer(typed) {
      const text = typed.trim()
      const { session, running } = get()
      if (!text || !session || !running) return false
      // Before the engine has it: the run may end meanwhile, and the next one begins for whatever waits then.
      set({ steerPending: true })
      try {
        await ask('agentSteer', session.id, text)
        return true
      } catch {
        if (get().session?.id === session.id) set({ steerPending: false })
        tell(get, 'Steer failed', 'تعذّر إرسال التوجيه')
        return false
      }
    },

    messageQueued({ sessionId, text }) {
      if (get().session?.id !== sessionId) return
      flushStream()
      addQueued(text)
      // The run has ended on the way here.
      if (!get().running) void get().runAgent('chat')
    },

    async dismissQueued(index) {
      const { session, heldRows } = get()
      const row = session?.messages.filter(({ id }) => heldRows.includes(id))[index]
      if (!session || !row) return
      if (await bridgeCall('queueRemove', session.id, row.content)) removeQueued(row.id)
      else tell(get, 'The agent has read this message already', 'قرأ الوكيل هذه الرسالة بالفعل')
    },
  }

  /** A prompt that comes again and again could become a flow. */
  async function suggestFlow(text: string): Promise<void> {
    const id = get().session?.id
    const hit = await bridgeCallOr('flowsHit', null, text, get().workspace)
    if (isRecord(hit) && hit.suggest === true && get().session?.id === id) set({ flowSuggest: { text } })
  }

  /** The engine takes the message up with its next turn. Commands wait for nobody: they are not for a working agent. */
  async function queueMessage(text: string): Promise<boolean> {
    const { session } = get()
    if (!session || text.startsWith('/')) return false
    // Below all that was streamed before it.
    flushStream()
    const row = addQueued(text)
    try {
      await ask('queueSend', session.id, text)
      return true
    } catch {
      removeQueued(row)
      tell(get, 'Could not queue the message', 'تعذّر إضافة الرسالة للطابور')
      return false
    }
  }

  /** It stands in the conversation before the engine has it, which may read it or end the run at any moment. */
  function addQueued(text: string): string {
    // The reply above it goes on until the engine takes the message: no sentence is cut in two.
    const messages = appendUserRow(get().session?.messages ?? [], { content: text, model: 'queued' })
    const id = messages.at(-1)?.id ?? ''
    set(({ session, queuedItems, queuedCount, heldRows }) => ({
      ...withRows(session, messages),
      queuedItems: [...queuedItems, text],
      queuedCount: queuedCount + 1,
      heldRows: [...heldRows, id],
    }))
    void get().saveSessionNow()
    return id
  }

  function removeQueued(id: string): void {
    set(({ session, heldRows }) => {
      const held = heldRows.filter((one) => one !== id)
      const left = session && { ...session, messages: session.messages.filter((row) => row.id !== id) }
      return { heldRows: held, ...(left && { session: left, ...waitingIn(left, held) }) }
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
