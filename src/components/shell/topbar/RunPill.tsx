/*
 * Draws one pill from two store values, the running flag and the proof status.
 */
import { LoaderCircle } from 'lucide-react'
import { useT } from '../../../hooks/useT.ts'
import { useAppStore } from '../../../store/appStore.ts'

/** Says that a run is going; after it, what speaks for its work. */
export function RunPill() {
  const t = useT()
  const running = useAppStore((s) => s.running)
  const status = useAppStore((s) => s.proof.status)
  // Asked first, so a proof status is not shown while a run is going.
  if (running) {
    return (
      <span className="run-pill is-running" title={t('chat.working')}>
        <LoaderCircle size={13} className="turning" aria-hidden />
        {t('chat.working')}
      </span>
    )
  }
  // Nothing to say yet. Of the other statuses, only `proven` gets the good dot.
  if (status === 'unproven') return null
  return (
    <span className="run-pill" title={t('proof.title')}>
      <i className={`dot dot-glow dot-${status === 'proven' ? 'ok' : 'bad'}`} />
      {t(`proof.${status}`)}
    </span>
  )
}
