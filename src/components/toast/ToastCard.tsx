/*
 * Draws one toast and ends it. The timer, the action and the close button all go through
 * `dismissToast`, which gets the id alone. The card doesn't remove itself: it is drawn with
 * `exiting` while it leaves, and goes when the list no longer holds it.
 */
import { Check, CircleX, Info, TriangleAlert, X } from 'lucide-react'
import { useEffect, useState } from 'react'
import { useT } from '../../hooks/useT.ts'
import { dismissToast, type ToastItem } from '../../lib/toasts.ts'
import { IconButton } from '../ui/Button.tsx'

const ICONS = { info: Info, success: Check, warn: TriangleAlert, error: CircleX }

export function ToastCard({ toast }: { toast: ToastItem }) {
  const { id, severity, title, duration, exiting, actionLabel, onAction } = toast
  const t = useT()
  // Taken once, when the card first appears. Read while drawing, the time would jump with every
  // redraw.
  const [time] = useState(() => new Date().toLocaleTimeString('en-GB'))
  useEffect(() => {
    // A timer can't wait for ever: `setTimeout` turns Infinity into 0, and a lasting toast would
    // go at once.
    if (duration === Number.POSITIVE_INFINITY) return
    const timer = setTimeout(() => dismissToast(id), duration)
    // Runs also when the card goes early, so no timer is left to dismiss a toast that was closed
    // by hand.
    return () => clearTimeout(timer)
  }, [id, duration])

  const Icon = ICONS[severity]
  const act = () => {
    onAction?.()
    dismissToast(id)
  }
  return (
    <div
      role="status"
      aria-live="polite"
      className={`float toast sc-toast toast-${severity} toast-spring${exiting ? ' toast-exit' : ''}`}
    >
      <Icon size={14} aria-hidden className={severity === 'success' ? 'toast-ok-pop' : ''} />
      <div className="toast-body">
        <span className="toast-title" dir="auto">
          {title}
        </span>
        <time className="toast-time" dir="ltr">
          {time}
        </time>
      </div>
      {actionLabel && onAction && !exiting && (
        <button type="button" className="toast-action" onClick={act}>
          {actionLabel}
        </button>
      )}
      <IconButton aria-label={t('toast.dismiss')} title={t('toast.dismiss')} onClick={() => dismissToast(id)}>
        <X size={12} aria-hidden />
      </IconButton>
    </div>
  )
}
