import type { ReactNode } from 'react'
import { useNumerals } from '../../../hooks/useT.ts'

interface PanelHeaderProps {
  /** The number and name of the page. */
  eyebrow?: string
  title: ReactNode
  description?: ReactNode
  /** Chips and figures. */
  meta?: ReactNode
  /** Stands before the actions. */
  toolbar?: ReactNode
  actions?: ReactNode
}

/** The head of a page. A folder's name may run another way than the language does, so each text finds its own direction. */
export function PanelHeader({ eyebrow, title, description, meta, toolbar, actions }: PanelHeaderProps) {
  const digits = useNumerals()
  return (
    <header className="page-head">
      <div className="page-head-texts">
        {eyebrow && (
          <div className="eyebrow">
            <bdi>{digits(eyebrow)}</bdi>
          </div>
        )}
        <h2>
          <bdi>{title}</bdi>
        </h2>
        {description && (
          <p>
            <bdi>{description}</bdi>
          </p>
        )}
        {meta && <div className="page-head-meta">{meta}</div>}
      </div>
      {(toolbar || actions) && (
        <div className="page-head-actions">
          {toolbar}
          {actions}
        </div>
      )}
    </header>
  )
}
