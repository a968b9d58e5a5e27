import type { ReactNode } from 'react'
import { SectionTitle } from '../../ui/marks.tsx'

/** What a section is given: how it is numbered and called. */
export interface SectionHead {
  no: string
  title: string
}

interface PanelProps extends SectionHead {
  /** At the end of its head. */
  controls?: ReactNode
  children: ReactNode
}

export const Panel = ({ no, title, controls, children }: PanelProps) => (
  <section className="aurora-panel ws-section" aria-label={title}>
    <SectionTitle no={no} title={title}>
      {controls}
    </SectionTitle>
    {children}
  </section>
)
