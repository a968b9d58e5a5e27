import type { ReactNode } from 'react'
import { moveByArrow } from './arrowKeys.ts'
import { classes } from './classes.ts'
import { usePopover } from './usePopover.ts'

interface MenuProps {
  /** Its name for those who can't see it. */
  label: string
  /** Draws the button that unfolds it. */
  button: (isOpen: boolean, toggle: () => void) => ReactNode
  className?: string
  children: ReactNode
}

/** A button with a menu below it. A choice, Escape and a press elsewhere fold it again. */
export function Menu({ label, button, className, children }: MenuProps) {
  const { isOpen, toggle, close, place } = usePopover()
  return (
    <div className="menu-place" ref={place}>
      {button(isOpen, toggle)}
      {isOpen && (
        <div
          ref={focusFirst}
          role="menu"
          tabIndex={-1}
          aria-label={label}
          className={classes('float menu', className)}
          onKeyDown={(event) => moveByArrow(event)}
          // Every item closes the menu. What it has opened is drawn afterwards, and will give the focus back to the button.
          // Closed on the way down, the menu would be gone before a real click came to the item.
          onClick={({ target }) => target instanceof Element && target.closest('button') && close()}
        >
          {children}
        </div>
      )}
    </div>
  )
}

const focusFirst = (menu: HTMLElement | null): void =>
  menu?.querySelector<HTMLElement>('button:not(:disabled)')?.focus()

interface MenuItemProps {
  icon: ReactNode
  children: ReactNode
  /** The view that it opens is the one on show. */
  active?: boolean
  /** Without one, the item is off. */
  onClick: (() => void) | undefined
  testId?: string
}

export const MenuItem = ({ icon, children, active, onClick, testId }: MenuItemProps) => (
  <button
    type="button"
    role="menuitem"
    className={classes('menu-item', active && 'is-on')}
    data-testid={testId}
    disabled={!onClick}
    onClick={onClick}
  >
    {icon}
    {children}
  </button>
)
