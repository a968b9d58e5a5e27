import type { Bridge } from '../../../shared/bridge/index.ts'
import type { ChatMessage, SessionRecord } from '../../../shared/session.ts'
import { isolated } from '../../i18n/translator.ts'
import { formatRunError } from '../../lib/errors.ts'
import { newId } from '../../lib/newId.ts'
import type { Slice } from '../appStore.ts'
import { ask, bridgeCall, bridgeCallOr } from '../bridge.ts'
import { clearActiveRun } from '../run/activeRun.ts'
import { leaveRun } from '../run/gate.ts'
import { startRunRecord } from '../run/record.ts'
import { flushStream } from '../run/stream.ts'
import { stopWatchdog } from '../run/watchdog.ts'
import { saveFaultOf } from '../saving.ts'
import { type ConversationState, INITIAL_PROOF_STATE, startConversation } from '../state/conversation.ts'
import { inLanguage, tell } from '../tell.ts'
import { rememberOpen } from '../workspace/lastOpen.ts'
import { changeDraft, forgetDraft } from './draft.ts'
import { entryOf, openedRecord, recordOf, usageOf, waitingIn } from './sessionRecord.ts'

export interface SessionActions {
  /** Starts a fresh turn: nothing is proven yet. */
  resetProofForTurn(): void
  newSession(title?: string): Promise<void>
  openSession(id: string): Promise<void>
  /** Saves the open conversation within a second or so, with all that happens until then. */
  persistSession(): void
  /** Saves it at once if it has changed since it was last saved. */
  saveSessionNow(): Promise<void>
  deleteSession(id: string): Promise<void>
  /** Deletes all of them. The answer of the main half, or null when there is none. */
  clearSessions(): Promise<Awaited<ReturnType<Bridge['secClearSessions']>> | null>
  /** A run that this window has not started has begun or ended in a conversation. The open one follows it. */
  sessionChanged(id: string): Promise<void>
  /** Renames the open conversation. */
  renameSession(id: string, title: string): void
  /** Binds the conversation to a worktree, or to the main tree with an empty name. False when that failed. */
  setSessionWorktree(name: string): Promise<boolean>
  /** Adds an answer that no model has given. */
  appendReplyRow(text: string, tag?: string): void
  /** The same between the user and the program: no model reads it. */
  appendAside(text: string, tag?: string): void
  /** Adds what the user has typed as a command. */
  appendTyped(text: string, whose?: 'user' | 'aside'): void
}

const SAVE_EVERY_MS = 1000
/** Saving a conversation full of pictures takes long. It may fill a fifth of the time at most. */
const REST = 4
/** The main half writes the conversation of such a run as often. */
const FOLLOW_EVERY_MS = 2000

export const sessionSlice: Slice<SessionActions> = (set, get) => {
  let timer: ReturnType<typeof setTimeout> | undefined
  let pause = SAVE_EVERY_MS
  /** The open conversation as it was last read or saved, and whether an agent was at work in it. */
  let saved: { session: SessionRecord; atWork: boolean } | null = null
  /** Conversations that were left before the disk had taken them, by their ids. */
  const unsaved = new Map<string, SessionRecord>()
  /** Whether a conversation is being deleted: it must not be written again. */
  let isDeleting = (_id: string): boolean => false
  let following: ReturnType<typeof setTimeout> | undefined
  /** Grows with every change of conversation, so that a slow answer does not undo a later choice. */
  let switches = 0

  /**
   * Saves what is open and gives up its run, which would otherwise go on unseen. Opened again, the conversation tells
   * of it.
   */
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
    const { session: left, artifactComments, heldRows } = get()
    startRunRecord()
    rememberOpen(session.id)
    set({
      ...startConversation(),
      session,
      ...waitingIn(session, heldRows),
      artifactComments: changeDraft(left, artifactComments, session),
      ...known,
    })
    followOn()
  }

  /** A save that fails is tried again: the disk may have room in a moment. */
  async function write(record: SessionRecord): Promise<boolean> {
    try {
      await ask('saveSession', record)
      if (unsaved.get(record.id) === record) unsaved.delete(record.id)
      set({ saveFault: null })
      return true
    } catch (error) {
      set({ saveFault: saveFaultOf(get, NOT_SAVED, error) })
      if (get().session?.id !== record.id) unsaved.set(record.id, record)
      get().persistSession()
      return false
    }
  }

  /** What the rows of a conversation say of it, with the run that a phone, a script or a schedule has at work there. */
  async function opened(stored: SessionRecord) {
    const runStartedAt = await bridgeCall('outsideRunSince', stored.id)
    const { session, continueHint } = openedRecord(stored, inLanguage(get, CUT_OFF))
    return { session, todos: stored.todos ?? [], continueHint, runStartedAt, ...usageOf(session) }
  }

  /** Takes in what somebody else's agent has written into the open conversation, and leaves all else as it is. */
  async function follow(): Promise<void> {
    await get().saveSessionNow()
    const { session, running } = get()
    if (!session || running) return
    const stored = await bridgeCall('loadSession', session.id)
    const known = stored && (await opened(stored))
    // What the user has done meanwhile is not lost: the next look finds it saved.
    if (known && get().session === session && !get().running) {
      saved = { session: known.session, atWork: false }
      set(known)
    }
    followOn()
  }

  function followOn(): void {
    clearTimeout(following)
    if (get().runStartedAt !== null && !get().running) following = setTimeout(follow, FOLLOW_EVERY_MS)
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
        id: newId(),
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
      if (title) set({ isNamed: true })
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
      const waiting = unsaved.get(id)
      const stored = waiting ?? (await ask('loadSession', id))
      const known = stored && (await opened(stored))
      if (!known || choice !== switches) return
      unsaved.delete(id)
      const saving = leaveSession()
      const { session } = known
      saved = waiting ? null : { session, atWork: false }
      enter(session, known)
      // Its own conversation offers to go on.
      if (get().resumableRun?.sessionId === id) get().dismissResumable()
      // The agent works in the folder that it is about, whatever else was open.
      if (session.workspace && session.workspace !== get().workspace)
        void get().enterWorkspace(session.workspace)
      const goal = await bridgeCall('goalGet', id)
      if (goal?.goal && get().session?.id === id) set({ activeGoal: { goal: goal.goal, pct: goal.pct } })
      await saving
      await listSessions()
    },

    persistSession() {
      // The first change starts the clock. A run that never pauses would otherwise never be saved.
      timer ??= setTimeout(() => void get().saveSessionNow(), pause)
    },

    async saveSessionNow() {
      clearTimeout(timer)
      timer = undefined
      for (const record of unsaved.values()) if (!isDeleting(record.id)) void write(record)
      const { session, todos, running: atWork } = get()
      if (!session || isDeleting(session.id) || session.messages.length === 0) return
      if (session === saved?.session && atWork === saved.atWork) return
      const record = recordOf(session, todos, atWork)
      const before = saved
      const saving = { session, atWork }
      saved = saving
      const began = Date.now()
      const isWritten = await write(record)
      pause = Math.max(SAVE_EVERY_MS, REST * (Date.now() - began))
      if (!isWritten) {
        if (saved === saving) saved = before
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
      isDeleting = (one) => one === id
      try {
        await ask('deleteSession', id)
        unsaved.delete(id)
        if (get().session?.id === id) await get().newSession()
        else await listSessions()
        forgetDraft(id)
      } finally {
        isDeleting = () => false
      }
    },

    async clearSessions() {
      flushStream()
      isDeleting = () => true
      try {
        const answer = await bridgeCall('secClearSessions')
        if (answer?.ok) {
          const gone = [...get().sessions.map(({ id }) => id), ...unsaved.keys()]
          unsaved.clear()
          await get().newSession()
          gone.forEach(forgetDraft)
        } else await listSessions()
        return answer
      } finally {
        isDeleting = () => false
      }
    },

    async sessionChanged(id) {
      if (get().session?.id === id) await follow()
      await listSessions()
    },

    renameSession(id, title) {
      if (get().session?.id !== id) return
      changeSession((session) => ({ ...session, title }))
      set({ isNamed: true })
      get().persistSession()
    },

    async setSessionWorktree(name) {
      // Before the first message there may be no conversation yet that could remember it.
      if (name && !get().session) await get().newSession()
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

    appendReplyRow: (content, tag) =>
      addRow({ role: 'assistant', from: 'engine', content, ...(tag && { model: tag }) }),
    appendAside: (content, tag) =>
      addRow({ role: 'assistant', from: 'aside', content, ...(tag && { model: tag }) }),
    appendTyped: (content, whose = 'user') => addRow({ role: 'user', from: whose, kind: 'text', content }),
  }

  function addRow(row: Pick<ChatMessage, 'role' | 'content'> & Partial<ChatMessage>): void {
    if (!get().session) return
    const id = row.from === 'aside' ? `sys:${newId()}` : newId()
    const messages = [{ id, timestamp: Date.now(), ...row }]
    changeSession((session) => ({ ...session, messages: [...session.messages, ...messages] }))
    get().persistSession()
  }

  function changeSession(change: (session: SessionRecord) => SessionRecord): void {
    set((s) => ({ session: s.session && change(s.session) }))
  }
}

const NOT_SAVED = { en: 'The conversation could not be saved', ar: 'تعذّر حفظ المحادثة' }

const CUT_OFF = {
  en: 'The agent was stopped here before it had finished.',
  ar: 'أُوقف الوكيل هنا قبل أن ينتهي.',
}
