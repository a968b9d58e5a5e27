/*
 * Draws a labelled value as a tile that may also be pressed.
 */
import { ChevronRight } from 'lucide-react'
import type { ReactNode } from 'react'
import { classes } from './classes.ts'

interface MetricTileProps {
  icon: ReactNode
  label: string
  value: string
  tone?: 'ok' | 'warn' | 'bad' | 'acc' | undefined
  title?: string
  /** Without one, the tile only tells. */
  onClick?: (() => void) | undefined
}

export function MetricTile({ icon, label, value, tone, title, onClick }: MetricTileProps) {
  // It is a button in either case. Without `onClick` it is disabled and loses its arrow, so a tile
  // that only tells can't be pressed or reached by Tab.
  return (
    <button type="button" className="tile" title={title} disabled={!onClick} onClick={onClick}>
      <span className="tile-label">
        {icon}
        <span className="tile-name">{label}</span>
        {onClick && <ChevronRight size={13} className="tile-go points" aria-hidden />}
      </span>
      <span className={classes('tile-value', tone && `is-${tone}`)} dir="auto">
        {value}
      </span>
    </button>
  )
}
