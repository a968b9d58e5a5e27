/*
 * Offers the button that sends or queues, and beside it a stop button while a run is going. The
 * clicks go to sendDraft and stopRun; what is decided here is whether the draft has anything to
 * send.
 */
import { ArrowUp, Square } from 'lucide-react'
import { useT } from '../../hooks/useT.ts'
import { useAppStore } from '../../store/appStore.ts'
import { useDraft } from '../../store/conversation/draft.ts'
import { sendDraft, stopRun } from './send.ts'

export function SendButtons() {
  const t = useT()
  // Decides whether the stop button is there, whether images alone may be sent, and whether the
  // other button speaks of queueing.
  const running = useAppStore((s) => s.running)
  // Images wait for the end of the run.
  const canSend = useDraft(({ text, images }) => text.trim() !== '' || (!running && images.length > 0))
  // Text of nothing but blanks does not enable sending; two images without text do, but only when
  // no run is going.
  return (
    <div className="composer-send">
      {running && (
        <button
          type="button"
          className="stop-button"
          aria-label={t('chat.stop')}
          title={t('chat.stop')}
          onClick={stopRun}
        >
          <Square size={11} fill="currentColor" aria-hidden />
        </button>
      )}
      <button
        type="button"
        className="send-button"
        disabled={!canSend}
        aria-label={t(running ? 'chat.queue' : 'chat.send')}
        title={t(running ? 'chat.queuedHint' : 'chat.send')}
        onClick={sendDraft}
      >
        <ArrowUp size={16} aria-hidden />
      </button>
    </div>
  )
}
