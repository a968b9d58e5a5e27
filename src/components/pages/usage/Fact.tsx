import type { LucideIcon } from 'lucide-react'
import type { ReactNode } from 'react'
import { ProgressBar } from '../../ui/marks.tsx'

interface FactProps {
  icon: LucideIcon
  label: string
  /** Nothing while it isn't known yet. */
  value: ReactNode | undefined
  tone?: 'acc' | 'ok' | 'warn' | undefined
}

/** A figure with its name, one of a `dl`. */
export const Fact = ({ icon: Icon, label, value, tone }: FactProps) => (
  <div className="usage-fact">
    <dt>
      <Icon size={14} strokeWidth={1.7} aria-hidden />
      <span title={label}>{label}</span>
    </dt>
    <dd className={tone && `is-${tone}`}>
      {value === undefined ? <span className="usage-wait" /> : <bdi>{value}</bdi>}
    </dd>
  </div>
)

/** A share as a bar, with its name and figures below. */
export const Gauge = ({ label, figures, percent }: { label: string; figures: string; percent: number }) => (
  <div className="usage-gauge">
    <ProgressBar label={label} percent={percent} />
    <span>{label}</span>
    <bdi>{figures}</bdi>
  </div>
)
