import type { ReactNode } from 'react'
import { classes } from '../../ui/classes.ts'

interface RailButtonProps {
  label: string
  no?: string
  active?: boolean
  /** The view that it stands for is the one shown. */
  current?: boolean
  /** For one that unfolds something. */
  expanded?: boolean
  /** A dot on the icon. */
  marked?: boolean
  /** The pointer or the focus has come to it: what it opens may be wanted in a moment. */
  onNear?: (() => unknown) | undefined
  onClick: () => void
  /** The icon. */
  children: ReactNode
}

export function RailButton({
  label,
  no,
  active,
  current,
  expanded,
  marked,
  onNear,
  onClick,
  children,
}: RailButtonProps) {
  return (
    <button
      type="button"
      className={classes('rail-btn', active && 'is-on')}
      aria-label={label}
      aria-current={current ? 'page' : undefined}
      aria-expanded={expanded}
      onPointerEnter={onNear}
      onFocus={onNear}
      onClick={onClick}
    >
      {children}
      {marked && <i className="rail-badge" />}
      <span className="rail-tip" aria-hidden>
        {no && <b>{no}</b>}
        {label}
      </span>
    </button>
  )
}
