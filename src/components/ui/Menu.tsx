import type { MouseEvent, ReactNode } from 'react'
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
  const { isOpen, toggle, fold, focusButton, place } = usePopover()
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
          // The focus goes back before an item does its work: a dialog that it opens then gives it back there, too. The
          // menu folds only afterwards: gone earlier, it would take the item away from under a real click.
          onClickCapture={(event) => isOnItem(event) && focusButton()}
          onClick={(event) => isOnItem(event) && fold()}
        >
          {children}
        </div>
      )}
    </div>
  )
}

const isOnItem = ({ target }: MouseEvent): boolean =>
  target instanceof Element && target.closest('button') !== null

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
