import type { ReactNode } from 'react'
import { useRevealOnView } from '../../../hooks/useRevealOnView.ts'
import { classes } from '../../ui/classes.ts'

interface FigureProps {
  /** What it shows, for those who can't see it. */
  label: string
  /** "PLATE 01 / ..." */
  caption?: ReactNode
  className?: string
  children: ReactNode
}

/** A drawing that fades in when the page is scrolled to it. Its sheet may animate lines below `.is-seen`. */
export function Figure({ label, caption, className, children }: FigureProps) {
  const [watch, isSeen] = useRevealOnView()
  return (
    <figure ref={watch} className={classes('figure', isSeen && 'is-seen', className)} aria-label={label}>
      {caption && (
        <figcaption className="eyebrow">
          <bdi>{caption}</bdi>
        </figcaption>
      )}
      {children}
    </figure>
  )
}
