import type { ReactNode } from 'react'
import { classes } from './classes.ts'

interface StampProps {
  tone?: 'default' | 'acc' | 'ok' | 'bad' | 'warn' | 'clay'
  children: ReactNode
  className?: string
  title?: string
  /** For figures and words that are Latin in both languages. */
  dir?: 'ltr'
}

/** A small chip. */
export const Stamp = ({ tone = 'default', className, ...others }: StampProps) => (
  <span className={classes('chip', tone !== 'default' && `chip-${tone}`, className)} {...others} />
)

/** A key cap. */
export const Kbd = ({ children, className }: { children: ReactNode; className?: string }) => (
  <span className={classes('kbd', className)}>{children}</span>
)

/** How much is done, as a line that fills. */
export const ProgressBar = ({ label, percent }: { label: string; percent: number }) => (
  <div
    role="progressbar"
    aria-label={label}
    aria-valuemin={0}
    aria-valuemax={100}
    aria-valuenow={percent}
    className="bar"
  >
    <span style={{ inlineSize: `${percent}%` }} />
  </div>
)

/** An icon on a square that is tinted with its tone, which is a colour of the style sheet. */
export function IconTile({ icon, tone, size = 32 }: { icon: ReactNode; tone: string; size?: number }) {
  return (
    <span className="icon-tile" style={{ width: size, height: size, color: tone }}>
      {icon}
    </span>
  )
}

/** The head of a section: a title with a rule, perhaps numbered, and controls at its end. */
export function SectionTitle({
  no,
  title,
  children,
}: {
  no?: string
  title: ReactNode
  children?: ReactNode
}) {
  return (
    <div className="sec-titled">
      {no && <span className="sec-no">{no}</span>}
      <span className="sec-tt">{title}</span>
      <span className="sec-rule" />
      {children}
    </div>
  )
}
