import type { ReactNode } from 'react'
import { useT } from '../../../hooks/useT.ts'
import { classes } from '../../ui/classes.ts'
import { SectionTitle } from '../../ui/marks.tsx'

interface DnaSectionProps {
  no: string
  title: string
  tip: string
  isWide?: boolean
  /** Stands at the end of its head. */
  end?: ReactNode
  children: ReactNode
}

/** A numbered part of what is known. Title and tip are keys. */
export function DnaSection({ no, title, tip, isWide, end, children }: DnaSectionProps) {
  const t = useT()
  return (
    <section className={classes('panel', isWide && 'is-wide')} aria-label={t(title)}>
      <SectionTitle no={no} title={<span title={t(tip)}>{t(title)}</span>}>
        {end}
      </SectionTitle>
      {children}
    </section>
  )
}
