/*
 * Shows a refused command with its reasons, and offers to allow it once or to dismiss the notice.
 * Allowing goes over the bridge and reports by toast; both ways end in onClose, so the owner of
 * the notice has to remove it.
 */
import { ShieldAlert, X } from 'lucide-react'
import type { CommandNotice } from '../../../shared/bridge/pushes.ts'
import { useT } from '../../hooks/useT.ts'
import { showToast } from '../../lib/toasts.ts'
import { bridgeCall } from '../../store/bridge.ts'
import { Button, IconButton } from '../ui/Button.tsx'

/** The command that the guard has refused last, and why. */
export function GuardBanner({ notice, onClose }: { notice: CommandNotice; onClose: () => void }) {
  const t = useT()
  // Anything but an array counts as no reasons, so the list is left out instead of failing in map.
  const reasons = Array.isArray(notice.reasons) ? notice.reasons : []

  async function allowOnce(): Promise<void> {
    const answer = await bridgeCall('termAllowOnce', notice.cmd)
    // A missing answer counts as a refusal too. The banner closes either way, so the toast alone
    // tells the outcome.
    if (answer?.ok) showToast({ severity: 'success', title: t('term.allowed'), duration: 3000 })
    else showToast({ severity: 'error', title: t('term.allowFail') })
    onClose()
  }

  return (
    <div className="guard" role="alert">
      <ShieldAlert size={14} aria-hidden />
      <strong>{t('term.blocked')}</strong>
      <code dir="ltr" title={notice.cmd}>
        {notice.cmd}
      </code>
      <Button onClick={() => void allowOnce()}>{t('term.allowOnce')}</Button>
      <IconButton aria-label={t('toast.dismiss')} title={t('toast.dismiss')} onClick={onClose}>
        <X size={13} aria-hidden />
      </IconButton>
      {reasons.length > 0 && (
        <ul>
          {reasons.map((reason) => (
            <li key={reason} dir="auto">
              · {reason}
            </li>
          ))}
        </ul>
      )}
    </div>
  )
}
