import type { ReactNode } from 'react'
import { classes } from '../ui/classes.ts'
import type { LazySurface } from '../ui/lazySurface.tsx'
import { usePopover } from '../ui/usePopover.ts'

interface PopoverProps {
  /** The name of what unfolds ... */
  label: string
  /** ... and of the button, if it says more. */
  name?: string
  title?: string
  className?: string
  /** What the button shows. */
  children: ReactNode
  /** What unfolds above the row that holds the button. It is fetched when the pointer comes near. */
  content: LazySurface<{ close(): void }>
}

/** A button of the composer that unfolds something. */
export function Popover({
  label,
  name = label,
  title = name,
  className,
  children,
  content: Content,
}: PopoverProps) {
  const { isOpen, toggle, close, place } = usePopover()
  return (
    <div ref={place}>
      <button
        type="button"
        aria-haspopup="dialog"
        aria-expanded={isOpen}
        aria-label={name}
        title={title}
        className={classes('composer-button press', isOpen && 'is-on', className)}
        onPointerEnter={() => void Content.load()}
        // Fetched first, it is whole when it appears.
        onClick={() => void Content.load().then(toggle, toggle)}
      >
        {children}
      </button>
      {isOpen && (
        <div ref={takeFocus} role="dialog" tabIndex={-1} aria-label={label} className="float composer-pop">
          <Content close={close} />
        </div>
      )}
    </div>
  )
}

/** A list takes it at its first row; a field in it has its own way. */
function takeFocus(popover: HTMLElement | null): void {
  if (!popover || popover.contains(document.activeElement)) return
  const first = popover.querySelector<HTMLElement>('[aria-selected="true"], [role="menuitem"]:not(:disabled)')
  ;(first ?? popover).focus()
}
