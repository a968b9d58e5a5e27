/*
 * Shows a live warning while the store holds a recovery that is not over, together with the
 * seconds since it began.
 */
import { useNow } from '../../../hooks/useNow.ts'
import { useText } from '../../../hooks/useT.ts'
import { useAppStore } from '../../../store/appStore.ts'

const TEXTS = {
  stalled: {
    en: 'Agent connection went quiet — recovering…',
    ar: 'اتصال الوكيل هادئ لحظياً — جارٍ الاستعادة…',
  },
  recovering: {
    en: 'Taking longer than expected — retrying on another provider…',
    ar: 'أطول من المتوقع — المحاولة مرة أخرى على مزود آخر…',
  },
}

/** Says that nothing has been heard of the agent for a while. */
export function RecoveryLine() {
  const text = useText()
  const recovery = useAppStore((s) => s.runRecovery)
  // This must come before the lookup below, as TEXTS has no entry for 'recovered'.
  if (!recovery || recovery.phase === 'recovered') return null
  return (
    <p className="recovery-line" role="status">
      <i className="dot dot-warn dot-live" />
      {text(TEXTS[recovery.phase])}
      <SilentFor since={recovery.since} />
    </p>
  )
}

function SilentFor({ since }: { since: number }) {
  // Never below zero, even if the clock lags behind the start. With since at 1 and now at 42001 it
  // gives 42. The figure is hidden from screen readers, so its ticking is not read out.
  const seconds = Math.max(0, Math.round((useNow(1000) - since) / 1000))
  return (
    <span dir="ltr" aria-hidden>
      +{seconds}s
    </span>
  )
}
