import { type RefObject, useEffect, useRef, useState } from 'react'
import { useKeyLayer } from '../../lib/keyLayers.ts'

interface Popover {
  isOpen: boolean
  toggle(): void
  /** Folds it, and gives the focus back to its button. */
  close(): void
  fold(): void
  focusButton(): void
  /** For the element that holds the popover, and its button first. */
  place: RefObject<HTMLDivElement | null>
}

/** Something that a button unfolds. Escape and a press elsewhere fold it again, and so does leaving it by keys. */
export function usePopover(): Popover {
  const [isOpen, setOpen] = useState(false)
  const place = useRef<HTMLDivElement>(null)

  const fold = () => setOpen(false)
  const focusButton = () => place.current?.querySelector('button')?.focus()
  function close(): void {
    fold()
    focusButton()
  }
  useKeyLayer(isOpen, ({ key }) => {
    if (key !== 'Escape') return undefined
    close()
    return 'take'
  })
  useEffect(() => {
    if (!isOpen) return
    const leave = ({ target }: Event) => {
      if (!(target instanceof Node && place.current?.contains(target))) setOpen(false)
    }
    addEventListener('pointerdown', leave)
    addEventListener('focusin', leave)
    return () => {
      removeEventListener('pointerdown', leave)
      removeEventListener('focusin', leave)
    }
  }, [isOpen])

  return { isOpen, toggle: () => setOpen((before) => !before), close, fold, focusButton, place }
}
