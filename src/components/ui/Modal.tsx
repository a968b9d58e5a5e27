import { X } from 'lucide-react'
import { type ReactNode, useEffect, useRef, useState } from 'react'
import { createPortal } from 'react-dom'
import { useT } from '../../hooks/useT.ts'
import { useKeyLayer } from '../../lib/keyLayers.ts'
import { afterPause, isWriting } from '../../lib/typing.ts'
import { IconButton } from './Button.tsx'
import { moveFocusWithin } from './focus.ts'
import { nodeText } from './nodeText.ts'

interface ModalProps {
  open: boolean
  onClose: () => void
  title: ReactNode
  children: ReactNode
  footer?: ReactNode
  /** In pixels. */
  width?: number
  /** Of two dialogs, the one with the higher number lies on top. */
  z?: number
  /** Its name for those who can't see the title. */
  ariaLabel?: string
  /** Nobody has called for it: whoever is writing keeps the focus and the keys until a pause. */
  isUncalled?: boolean
}

/** A dialog over everything else. While it is open, the keys are its own. */
export const Modal = ({ open, ...dialog }: ModalProps) => (open ? <Dialog {...dialog} /> : null)

function Dialog({
  onClose,
  title,
  children,
  footer,
  width = 560,
  z = 50,
  ariaLabel,
  isUncalled = false,
}: Omit<ModalProps, 'open'>) {
  const t = useT()
  const panel = useRef<HTMLDivElement>(null)
  useFocusLoan(panel, isUncalled)
  useKeyLayer(true, (event) => {
    if (isUncalled && isWritingOutside(panel.current)) return 'leave'
    if (event.key === 'Escape') {
      onClose()
      return 'take'
    }
    if (event.key !== 'Tab' || !panel.current) return undefined
    return moveFocusWithin(panel.current, event) ? 'take' : 'leave'
  })

  return createPortal(
    // biome-ignore lint/a11y/noStaticElementInteractions: a shortcut for the mouse; the keys have Escape
    <div
      className="scrim"
      style={{ zIndex: z }}
      data-modal-open="true"
      role="presentation"
      onMouseDown={(event) => event.target === event.currentTarget && onClose()}
    >
      <div
        ref={panel}
        role="dialog"
        aria-modal="true"
        aria-label={ariaLabel ?? (nodeText(title) || 'Dialog')}
        tabIndex={-1}
        className="modal"
        style={{ width }}
      >
        <div className="modal-head">
          <div className="modal-title">{title}</div>
          <IconButton aria-label={t('ui.close')} title={t('ui.close')} onClick={onClose}>
            <X size={16} aria-hidden />
          </IconButton>
        </div>
        <div className="modal-body">{children}</div>
        {footer && <div className="modal-foot">{footer}</div>}
      </div>
    </div>,
    document.body,
  )
}

const isWritingOutside = (panel: HTMLElement | null): boolean =>
  isWriting(document.activeElement) && !panel?.contains(document.activeElement)

/** Gives the panel the focus, and gives it back to whoever had it when the dialog goes. */
export function useFocusLoan(panel: React.RefObject<HTMLElement | null>, isUncalled = false): void {
  // Taken while drawing: a field of the dialog may ask for the focus before the first effect runs.
  const [owner] = useState(() => document.activeElement)
  useEffect(() => {
    const take = () => {
      if (!panel.current?.contains(document.activeElement)) panel.current?.focus()
    }
    const forget = isUncalled && isWritingOutside(panel.current) ? afterPause(take) : onNextFrame(take)
    return () => {
      forget()
      // It may be a mark of a drawing.
      if (owner instanceof HTMLElement || owner instanceof SVGElement) owner.focus()
    }
  }, [owner, panel, isUncalled])
}

function onNextFrame(then: () => void): () => void {
  const frame = requestAnimationFrame(then)
  return () => cancelAnimationFrame(frame)
}
