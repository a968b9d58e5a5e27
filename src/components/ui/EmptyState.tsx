/*
 * Lays out up to four optional parts in a fixed order, with the children after them.
 */
import type { ReactNode } from 'react'

interface EmptyStateProps {
  icon?: ReactNode
  title?: ReactNode
  sub?: ReactNode
  hint?: ReactNode
  children?: ReactNode
}

/** What a surface shows when it has nothing to show. */
export function EmptyState({ icon, title, sub, hint, children }: EmptyStateProps) {
  // A part that isn't given leaves no empty element behind. The children get no wrapper of their
  // own.
  return (
    <div className="empty">
      {icon && <div className="empty-icon">{icon}</div>}
      {title && <div className="empty-title">{title}</div>}
      {sub && <div className="empty-sub">{sub}</div>}
      {hint && <div className="hint">{hint}</div>}
      {children}
    </div>
  )
}
