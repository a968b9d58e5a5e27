/*
 * Offers to go on with a stopped task, as long as the store holds a hint for it and no run is
 * going on.
 */
import { CornerDownRight } from 'lucide-react'
import { useT } from '../../hooks/useT.ts'
import { plainText } from '../../lib/format/plainText.ts'
import { useAppStore } from '../../store/appStore.ts'

/** Takes up a task that has stopped before its end. */
export function ContinueButton() {
  const t = useT()
  const hint = useAppStore((s) => s.continueHint)
  const running = useAppStore((s) => s.running)
  const continueTask = useAppStore((s) => s.continueTask)
  // Only a last report that ended in an error gives a text. Otherwise it is empty, and the button
  // shows the reason alone.
  const failure = useAppStore(({ lastTaskReport: last }) => (last?.outcome === 'error' ? last.summary : ''))
  if (!hint || running) return null
  return (
    <button type="button" className="continue-button" title={t('chat.continue.title')} onClick={continueTask}>
      <CornerDownRight size={13} className="points" aria-hidden />
      <span>{t(`chat.continue.${hint.reason}`)}</span>
      {failure && <small dir="auto">{plainText(failure)}</small>}
    </button>
  )
}
