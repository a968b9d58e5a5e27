import type { Joined } from '../../../shared/bridge/agent.ts'
import { type ModelConfig, needsKey } from '../../../shared/models/providers.ts'
import { isTyped } from '../../../shared/run/rows.ts'
import type { RunTask } from '../../../shared/run/run.ts'
import { translatorFor } from '../../i18n/translator.ts'
import { errorTextOf } from '../../lib/errors.ts'
import { pickActiveModel } from '../../lib/providers.ts'
import type { Slice } from '../appStore.ts'
import { ask, bridgeProbe } from '../bridge.ts'
import { IDLE } from '../events/endings.ts'
import { endStreaming, withRows } from '../events/rows.ts'
import { clearActiveRun, writeActiveRun } from '../run/activeRun.ts'
import { closeGate, leaveRun, openGate } from '../run/gate.ts'
import { runParams, workspaceOf } from '../run/params.ts'
import { autoOpenPreview, placeOf } from '../run/preview.ts'
import { errorSummaryOf, runRecord } from '../run/record.ts'
import { fallbackTaskReport, lastUserTask, settleTaskReport } from '../run/report.ts'
import { flushStream } from '../run/stream.ts'
import { quietPhase, startWatchdog, stopWatchdog } from '../run/watchdog.ts'
import type { AppState } from '../state.ts'
import { inLanguage, tell } from '../tell.ts'
import { withoutRunApprovals } from './approvals.ts'
import { waitingIn } from './sessionRecord.ts'
import { withUsage } from './usageLog.ts'

export interface RunActions {
  /** The model that a run can begin with. Without one, or without a folder, the user is told what is missing. */
  modelForRun(): ModelConfig | null
  /** Starts a run of the open conversation. What it does arrives as events. */
  runAgent(task: RunTask): Promise<void>
  abortAgent(): Promise<void>
  /** Takes up the run that the page has not lived to see the end of. */
  resumeTask(): Promise<void>
  dismissResumable(): void
  /** Goes on with the task that has stopped. */
  continueTask(): Promise<void>
  /** Lets the engine sum the conversation up. */
  compact(): Promise<void>
}

export const runSlice: Slice<RunActions> = (set, get) => {
  const isArabic = () => get().settings.language === 'ar'
  const t = (key: string) => translatorFor(isArabic())(key)

  return {
    modelForRun() {
      const { workspace, settings, notify } = get()
      const model = pickActiveModel(settings)
      const entry = model && settings.providers[model.provider]
      if (!workspace) {
        tell(get, 'Open a folder first', 'افتح مجلداً أولاً')
      } else if (!model) {
        notify(t('err.setup.noModel'))
      } else if (needsKey(model.provider) && !entry?.apiKey) {
        notify(t('err.setup.noApiKey'))
        get().setSettings(true, 'providers')
      } else if (model.provider === 'custom' && !entry?.baseUrl) {
        tell(get, 'Set the base URL for the custom provider', 'اضبط عنوان الخدمة للمزود المخصص')
        get().setSettings(true, 'providers')
      } else {
        return model
      }
      return null
    },

    async runAgent(task) {
      const { session, running, workspace, settings } = get()
      if (!session || running) return
      const model = get().modelForRun()
      if (!model) return

      // Nothing waits up to the request itself, so that two quick calls cannot both start a run.
      get().updateSettings({ usageLog: withUsage(settings, { runs: 1 }) })
      set({
        ...ENDED,
        running: true,
        runStartedAt: Date.now(),
        todos: [],
        lastTaskReport: null,
        continueHint: null,
      })
      get().resetProofForTurn()
      openGate(session.id)
      const run = runRecord()
      run.speaker = `${model.provider}/${model.model}`
      run.begunAt = placeOf(get())
      writeActiveRun({
        task: lastUserTask(session.messages),
        sessionId: session.id,
        workspace: workspaceOf(session, workspace),
      })
      startWatchdog(lookAfterRun)
      // The program may not live to see the first answer.
      void get().saveSessionNow()
      const language = isArabic()
      try {
        const joined = await ask('agentRun', runParams(task, session, model, get()))
        if (joined && run === runRecord()) takeIn(joined)
      } catch (error) {
        // Another conversation or another run has taken its place meanwhile.
        if (run !== runRecord()) return
        endLocally()
        closeGate()
        get().notify(errorSummaryOf({ message: errorTextOf(error) }, language))
      }
    },

    async abortAgent() {
      const { running } = get()
      const run = runRecord()
      const { called } = await bridgeProbe('agentAbort')
      if (!called) {
        tell(
          get,
          'The engine did not confirm the stop — the UI was stopped locally.',
          'تعذّر تأكيد الإيقاف من المحرك — أُوقفت الواجهة محلياً.',
        )
      }
      if (run !== runRecord()) return
      endLocally()
      leaveRun()
      if (!running || run.toasted) return
      const report = fallbackTaskReport(run, 'aborted', isArabic())
      set(settleTaskReport(run, [], report, { final: true, isArabic: isArabic() }))
    },

    async resumeTask() {
      const { resumableRun } = get()
      if (!resumableRun) return
      // At once: a second click must not send it again.
      set({ resumableRun: null })
      let isSent = false
      try {
        await returnTo(resumableRun.sessionId)
        set({ runRecovery: { since: Date.now(), phase: 'recovered', note: 'resumed from checkpoint' } })
        isSent = await get().sendMessage(`${inLanguage(get, RESUMED)}\n\n${resumableRun.task}`)
      } finally {
        if (!isSent) set({ resumableRun, runRecovery: null })
      }
    },

    dismissResumable() {
      clearActiveRun()
      set({ resumableRun: null })
    },

    async continueTask() {
      const { session, running, continueHint } = get()
      if (!session) return get().notify(t('slash.continue.noSession'))
      if (running) return get().notify(t('slash.continue.busy'))
      const task = continueHint?.task || lastUserTask(session.messages)
      if (!task) return get().notify(t('slash.continue.noTask'))
      set({ continueHint: null })
      const isSent = await get().sendMessage(`${inLanguage(get, CONTINUED)}\n\n${task}`)
      if (!isSent) set({ continueHint })
    },

    async compact() {
      const { session, running } = get()
      if (!session) return tell(get, 'Open a session first', 'ابدأ جلسة أولاً')
      if (running) {
        return tell(get, 'Agent is busy — wait for the current run', 'الوكيل مشغول — انتظر اكتمال المهمة')
      }
      const text = inLanguage(get, { en: 'Compacting context…', ar: 'جارٍ ضغط السياق…' })
      get().appendReplyRow(text, 'compaction')
      get().notify(text)
      await get().runAgent('compact')
    },
  }

  /** What was said before stands above the message, which waits for the agent behind what others have sent. */
  function takeIn({ startedAt, rows, unread }: Joined): void {
    const known = new Set(rows.map(({ id }) => id))
    set(({ session, heldRows }) => {
      if (!session) return {}
      const added = session.messages
        .filter(({ id }) => !known.has(id))
        .map((row) => (isTyped(row) ? { ...row, model: 'queued' } : row))
      const joined = { ...session, messages: [...rows, ...added] }
      const held = [...heldRows, ...unread, ...added.filter(isTyped).map(({ id }) => id)]
      return { session: joined, runStartedAt: startedAt, heldRows: held, ...waitingIn(joined, held) }
    })
  }

  /** Opens the conversation, and the folder that it is about, when both are not open already. */
  async function returnTo(id: string): Promise<void> {
    const { session, sessions, workspace } = get()
    const wanted = sessions.find((one) => one.id === id)
    if (!wanted || session?.id === id) return
    // First, since the next run takes place in whatever folder is open.
    if (wanted.workspace && wanted.workspace !== workspace) await get().enterWorkspace(wanted.workspace)
    await get().openSession(id)
  }

  /** The page ends its run by itself. What has come of the last reply stays, as a finished one. */
  function endLocally(): void {
    flushStream()
    stopWatchdog()
    clearActiveRun()
    set((now) => ({
      ...ENDED,
      ...withoutRunApprovals(now),
      ...withRows(now.session, endStreaming(now.session?.messages ?? [])),
    }))
    // No event of this run will save what came last.
    get().persistSession()
  }

  function lookAfterRun(lastSign: number): void {
    const phase = quietPhase(Date.now() - lastSign)
    if (!get().running) stopWatchdog()
    else if (phase === 'lost') giveUp()
    else if (phase && get().runRecovery?.phase !== phase) set({ runRecovery: { since: lastSign, phase } })
  }

  /** Nothing was heard for so long that nothing will be. */
  function giveUp(): void {
    const run = runRecord()
    endLocally()
    const report = fallbackTaskReport(run, 'aborted', isArabic(), {
      summary: t('err.run.providerUnavailable'),
      stopReason: 'renderer_watchdog',
    })
    set(
      settleTaskReport(run, get().session?.messages ?? [], report, {
        final: true,
        continueReason: 'error',
        isArabic: isArabic(),
      }),
    )
    autoOpenPreview(get())
  }
}

/** Without a run, and without anything that speaks of the last one. */
const ENDED = {
  ...IDLE,
  runRecovery: null,
  resumableRun: null,
  liveStreamChars: 0,
} satisfies Partial<AppState>

const RESUMED = {
  en: '[RESUMED after interruption] Continue exactly where you stopped — completed work is saved, do not redo it.',
  ar: '[استئناف بعد انقطاع] واصل من حيث توقفت — العمل المنجز محفوظ، لا تعِد ما تم.',
}
const CONTINUED = {
  en: '[CONTINUE] Continue the previous task from where it stopped — completed work is saved, do not redo it. Finish the remaining steps and verify them.',
  ar: '[متابعة] أكمل المهمة السابقة من حيث توقفت — العمل المنجز محفوظ، لا تُعد ما تم. أنِهِ الخطوات المتبقية وتحقق منها.',
}
