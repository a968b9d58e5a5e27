import { isRecord } from '../../../shared/base/isRecord.ts'
import type { AgentEvent } from '../../../shared/run/events.ts'
import { pickLang } from '../../i18n/translator.ts'
import type { Slice } from '../appStore.ts'
import { clearActiveRun } from '../run/activeRun.ts'
import { passesGate } from '../run/gate.ts'
import { countActivity, isProofVisible, proofAfter } from '../run/proof.ts'
import { runRecord, trackRunEvent } from '../run/record.ts'
import { fallbackTaskReport, settleTaskReport } from '../run/report.ts'
import { bufferStream, flushStream, type Streamed } from '../run/stream.ts'
import { noteSignOfLife, stopWatchdog } from '../run/watchdog.ts'
import { effectOf } from './effects.ts'
import { IDLE } from './endings.ts'
import { appendTextDelta, appendThinkDelta, endStreaming, withRows } from './rows.ts'

export interface EventActions {
  /** Folds one event of the agent into the conversation. */
  ingestAgentEvent(event: AgentEvent): void
}

export const eventSlice: Slice<EventActions> = (set, get) => {
  return {
    ingestAgentEvent(event) {
      if (!isRecord(event) || !passesGate(event, get().session?.id)) return
      // The last word on the run is spoken. Only its end may still come.
      if (runRecord().final && isClosing(event) && event.type !== 'turn_end') return
      noteSignOfLife()
      if (get().runRecovery) set({ runRecovery: null })
      switch (event.type) {
        case 'heartbeat':
          return
        // There may be thousands a second: they wait for the next frame and do not touch the store.
        case 'text_delta':
          return bufferStream({ text: event.text }, pour)
        case 'think_delta':
          return bufferStream({ thinking: event.text }, pour)
      }
      try {
        // First what was streamed before it: a card must never overtake the words that announced it.
        flushStream()
        fold(event)
      } catch (error) {
        console.error(`The event ${event.type} could not be folded.`, error)
        if (isClosing(event)) endAnyway()
      }
    },
  }

  function pour({ text, thinking }: Streamed): void {
    const { session, settings, liveStreamChars } = get()
    if (!session) return
    const speaker = runRecord().speaker ?? `${settings.model.provider}/${settings.model.model}`
    let rows = session.messages
    if (thinking) rows = appendThinkDelta(rows, thinking, speaker)
    if (text) rows = appendTextDelta(rows, text, speaker)
    if (rows.length > session.messages.length) runRecord().replyId = rows.at(-1)?.id
    set({
      ...withRows(session, rows),
      liveStreamChars: liveStreamChars + text.length + thinking.length,
    })
    get().persistSession()
  }

  function fold(event: AgentEvent): void {
    const store = get()
    const { session, workspace } = store
    const run = runRecord()
    const isArabic = store.settings.language === 'ar'
    const closing = isClosing(event)
    trackRunEvent(run, event, { workspace, isArabic })
    countActivity(run.activity, event)
    if (closing) {
      stopWatchdog()
      clearActiveRun()
    }

    const proof = proofAfter(store.proof, event, run)
    const rows = session?.messages ?? []
    // Without a conversation there is nothing to fold into, but a run ends all the same.
    const effect = session || closing ? effectOf(event) : undefined
    const outcome = effect?.({ rows, store, run, isArabic }, event) ?? {}
    const changed = closing ? endStreaming(outcome.rows ?? rows) : (outcome.rows ?? rows)
    set({
      ...outcome.state,
      proof,
      proofVisible: isProofVisible(run.activity, proof),
      ...withRows(session, changed),
    })

    if (outcome.notice) get().notify(pickLang(store.settings.language, outcome.notice))
    outcome.after?.(get())
    if (closing) get().flushUsageSave()
    if (effect) get().persistSession()
  }

  /** A run must not seem to go on because its end could not be read. */
  function endAnyway(): void {
    set(IDLE)
    const run = runRecord()
    if (run.toasted) return
    const isArabic = get().settings.language === 'ar'
    const report = fallbackTaskReport(run, run.outcome, isArabic)
    set(settleTaskReport(run, [], report, { final: true, isArabic }))
  }
}

const isClosing = ({ type }: AgentEvent): boolean =>
  type === 'turn_end' || type === 'error' || type === 'aborted' || type === 'task_report'
