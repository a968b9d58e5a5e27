import { X } from 'lucide-react'
import { useState } from 'react'
import { useT } from '../../hooks/useT.ts'
import type { PreviewError } from '../../lib/devLog.ts'
import { Button, IconButton } from '../ui/Button.tsx'

interface ErrorCardProps {
  error: PreviewError
  /** What the development server has said. The card shows its last words. */
  lines: readonly string[]
  onClose: () => void
}

/** Why nothing could be started. */
export function ErrorCard({ error: { reason, detail }, lines, onClose }: ErrorCardProps) {
  const t = useT()
  const [isOpen, setOpen] = useState(false)
  const why = t(`preview.err.${reason}`)
  return (
    <div className="preview-error" role="alert">
      <strong>{t('preview.err.title')}</strong>
      <IconButton aria-label={t('common.close')} title={t('common.close')} onClick={onClose}>
        <X size={13} aria-hidden />
      </IconButton>
      {/* The detail may be the same words, with the code of the error behind them. */}
      {!detail?.startsWith(why) && <p>{why}</p>}
      {detail && <p dir="auto">{detail}</p>}
      {lines.length > 0 && (
        <Button variant="ghost" aria-expanded={isOpen} onClick={() => setOpen(!isOpen)}>
          {t(isOpen ? 'preview.hideDevLog' : 'preview.devLog')}
        </Button>
      )}
      {isOpen && (
        <pre className="preview-log" dir="ltr">
          {lines.slice(-4).join('\n')}
        </pre>
      )}
    </div>
  )
}
