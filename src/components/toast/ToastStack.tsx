import { useEffect } from 'react'
import { createPortal } from 'react-dom'
import { useT } from '../../i18n/hooks.ts'
import { classifyNoticeTone } from '../../lib/errors.ts'
import { showToast, useToasts } from '../../lib/toasts.ts'
import { useAppStore } from '../../store/appStore.ts'
import { ToastCard } from './ToastCard.tsx'

/** All toasts, outside the layout. A notice of the store becomes one too. */
export function ToastStack() {
  const toasts = useToasts()
  const notice = useAppStore((s) => s.notice)
  const t = useT()
  useEffect(() => {
    if (notice) showToast({ title: notice, severity: classifyNoticeTone(notice) })
  }, [notice])

  return createPortal(
    <section className="toast-stack" aria-label={t('toast.region')}>
      {toasts.map((toast) => (
        <ToastCard key={toast.id} toast={toast} />
      ))}
    </section>,
    document.body,
  )
}
