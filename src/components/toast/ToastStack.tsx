import { useEffect } from 'react'
import { createPortal } from 'react-dom'
import { useT } from '../../hooks/useT.ts'
import { classifyNoticeTone } from '../../lib/errors.ts'
import { showLastingToast, showToast, useToasts } from '../../lib/toasts.ts'
import { useAppStore } from '../../store/appStore.ts'
import { ToastCard } from './ToastCard.tsx'

/** All toasts, outside the layout. A notice of the store becomes one too. */
export function ToastStack() {
  const toasts = useToasts()
  const t = useT()
  // Of several notices in a row, drawing would see the last one alone.
  useEffect(() => {
    show(useAppStore.getState().notice)
    return useAppStore.subscribe(({ notice }, before) => {
      if (notice !== before.notice) show(notice)
    })
  }, [])

  const saveFault = useAppStore((s) => s.saveFault)
  useEffect(() => {
    return saveFault === null ? undefined : showLastingToast({ title: saveFault, severity: 'error' })
  }, [saveFault])

  return createPortal(
    <section className="toast-stack" aria-label={t('toast.region')}>
      {toasts.map((toast) => (
        <ToastCard key={toast.id} toast={toast} />
      ))}
    </section>,
    document.body,
  )
}

function show(notice: string | null): void {
  if (notice) showToast({ title: notice, severity: classifyNoticeTone(notice) })
}
