import type { ChatMessage, SessionRecord } from '../../shared/session.ts'
import { isolated } from '../i18n/translator.ts'
import { formatRunError } from '../lib/errors.ts'
import { newRowId } from '../lib/rowId.ts'
import type { Slice } from './appStore.ts'
import { ask, bridgeCall, bridgeCallOr } from './bridge.ts'
import { changeDraft, forgetDraft } from './draft.ts'
import { endStreaming } from './events/rows.ts'
import { clearActiveRun } from './run/activeRun.ts'
import { leaveRun } from './run/gate.ts'
import { startRunRecord } from './run/record.ts'
import { flushStream } from './run/stream.ts'
import { stopWatchdog } from './run/watchdog.ts'
import { entryOf, recordOf, usageOf } from './sessionRecord.ts'
import { type ConversationState, INITIAL_PROOF_STATE, startConversation } from './state/conversation.ts'
import { inLanguage, tell } from './tell.ts'

export interface SessionActions {
  /** Starts a fresh turn: nothing is proven yet. */
  resetProofForTurn(): void
  newSession(title?: string): Promise<void>
  openSession(id: string): Promise<void>
  /** Saves the open conversation in a moment, with all that happens until then. */
  persistSession(): void
  /** Saves it at once if it has changed since it was last saved. */
  saveSessionNow(): Promise<void>
  deleteSession(id: string): Promise<void>
  /** Renames the open conversation. */
  renameSession(id: string, title: string): void
  /** Binds the conversation to a worktree, or to the main tree with an empty name. False when that failed. */
  setSessionWorktree(name: string): Promise<boolean>
  /** Adds an answer that no model has given. */
  appendReplyRow(text: string, tag?: string): void
}

const SAVE_DELAY_MS = 400

export const sessionSlice: Slice<SessionActions> = (set, get) => {
  let timer: ReturnType<typeof setTimeout> | undefined
  /** The open conversation as it was last read or saved. */
  let saved: SessionRecord | null = null
  /** Being deleted: it must not be written again. */
  let deleting: string | null = null
  /** Grows with every change of conversation, so that a slow answer does not undo a later choice. */
  let switches = 0

  /** Saves what is open and gives up its run, which would otherwise go on unseen. */
  function leaveSession(): Promise<void> {
    flushStream()
    const saving = get().saveSessionNow()
    if (get().running) {
      stopWatchdog()
      clearActiveRun()
      leaveRun()
      void bridgeCall('agentAbort')
    }
    return saving
  }

  /** The one way into another conversation. Nothing of the last one comes along. */
  function enter(session: SessionRecord, known: Partial<ConversationState> = {}): void {
    const { session: left, artifactComments } = get()
    startRunRecord()
    set({
      ...startConversation(),
      session,
      artifactComments: changeDraft(left, artifactComments, session),
      ...known,
    })
  }

  async function listSessions(): Promise<void> {
    const sessions = await bridgeCallOr('listSessions', get().sessions)
    set({ sessions: sessions ?? [] })
  }

  return {
    resetProofForTurn() {
      startRunRecord()
      set({ proof: INITIAL_PROOF_STATE, proofVisible: false })
    },

    async newSession(title) {
      switches += 1
      const saving = leaveSession()
      const { settings, workspace } = get()
      const now = Date.now()
      enter({
        id: newRowId(),
        title: title ?? inLanguage(get, { en: 'New session', ar: 'جلسة جديدة' }),
        createdAt: now,
        updatedAt: now,
        ...(workspace && { workspace }),
        model: `${settings.model.provider}/${settings.model.model}`,
        messageCount: 0,
        totalTokens: 0,
        totalCostUsd: 0,
        messages: [],
        todos: [],
      })
      await saving
      await listSessions()
    },

    async openSession(id) {
      // Chosen again, a conversation at work goes on with it.
      if (get().running && get().session?.id === id) return
      switches += 1
      const choice = switches
      flushStream()
      // The conversation may be the open one, whose newest rows are not on the disk yet.
      await get().saveSessionNow()
      const stored = await ask('loadSession', id)
      if (!stored || choice !== switches) return
      const saving = leaveSession()
      const session = { ...stored, messages: endStreaming(stored.messages) }
      saved = session
      enter(session, { todos: stored.todos ?? [], ...usageOf(session) })
      const goal = await bridgeCall('goalGet', id)
      if (goal?.goal && get().session?.id === id) set({ activeGoal: { goal: goal.goal, pct: goal.pct } })
      await saving
      await listSessions()
    },

    persistSession() {
      clearTimeout(timer)
      timer = setTimeout(() => void get().saveSessionNow(), SAVE_DELAY_MS)
    },

    async saveSessionNow() {
      clearTimeout(timer)
      const { session, todos } = get()
      if (!session || session === saved || session.id === deleting || session.messages.length === 0) return
      const record = recordOf(session, todos)
      const before = saved
      saved = session
      try {
        await ask('saveSession', record)
      } catch {
        // Still to be saved, with the next change at the latest.
        if (saved === session) saved = before
        return
      }
      const entry = entryOf(record)
      set((s) => ({
        sessions: s.sessions.some((one) => one.id === entry.id)
          ? s.sessions.map((one) => (one.id === entry.id ? entry : one))
          : [...s.sessions, entry],
      }))
    },

    async deleteSession(id) {
      flushStream()
      deleting = id
      try {
        await ask('deleteSession', id)
        if (get().session?.id === id) await get().newSession()
        else await listSessions()
        forgetDraft(id)
      } finally {
        deleting = null
      }
    },

    renameSession(id, title) {
      if (get().session?.id !== id) return
      changeSession((session) => ({ ...session, title }))
      get().persistSession()
    },

    async setSessionWorktree(name) {
      const { session, workspace, settings } = get()
      if (!session) return false
      if (!name) {
        if (session.worktree) {
          changeSession(({ worktree, ...others }) => others)
          tell(get, 'Chat moved back to the main tree', 'عادت الجلسة إلى الشجرة الرئيسية')
        }
        return true
      }
      if (!workspace) {
        tell(get, 'Open a project folder first', 'افتح مجلد المشروع أولاً')
        return false
      }
      try {
        const found = await ask('worktreeResolve', workspace, name)
        if (!found) {
          tell(get, `Worktree not found: ${name}`, `ورك تري غير موجودة: ${name}`)
          return false
        }
        if (get().session?.id !== session.id) return false
        const { path, branch } = found
        changeSession((open) => ({ ...open, worktree: { name: found.name, path, branch } }))
        const place = `${found.name} (${branch})`
        tell(get, `This chat now runs in: ${place}`, `تعمل هذه الجلسة الآن داخل: ${isolated(place)}`)
        return true
      } catch (error) {
        get().notify(formatRunError(error, settings.language === 'ar'))
        return false
      }
    },

    appendReplyRow(content, tag) {
      if (!get().session) return
      const row: ChatMessage = {
        id: newRowId(),
        role: 'assistant',
        from: 'engine',
        content,
        ...(tag && { model: tag }),
        timestamp: Date.now(),
      }
      changeSession((session) => ({ ...session, messages: [...session.messages, row] }))
      get().persistSession()
    },
  }

  function changeSession(change: (session: SessionRecord) => SessionRecord): void {
    set((s) => ({ session: s.session && change(s.session) }))
  }
}
