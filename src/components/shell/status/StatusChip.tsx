import type { ReactNode } from 'react'
import { classes } from '../../ui/classes.ts'

interface StatusChipProps {
  title: string
  tone?: 'acc' | 'ok' | 'warn' | undefined
  /** It gives way first when space runs short. */
  secondary?: boolean
  /** What stays of it in a narrow bar. */
  icon?: ReactNode
  className?: string
  /** Without one, it only tells. */
  onClick?: (() => void) | undefined
  children?: ReactNode
}

export function StatusChip({ title, tone, secondary, icon, className, onClick, children }: StatusChipProps) {
  const look = {
    title,
    className: classes('sb-chip', tone && `is-${tone}`, secondary && 'sb-secondary', className),
  }
  const face = (
    <>
      {icon}
      {children && (
        <span className="sb-text" dir="auto">
          {children}
        </span>
      )}
    </>
  )
  if (!onClick) return <span {...look}>{face}</span>
  return (
    <button type="button" {...look} aria-label={children ? undefined : title} onClick={onClick}>
      {face}
    </button>
  )
}
