import type { ReactNode } from 'react'
import { useNow } from '../../../hooks/useNow.ts'
import { useNumerals } from '../../../hooks/useT.ts'
import { formatStepTime } from '../../../lib/format/durations.ts'
import type { RunPhase } from '../../../lib/run/phases.ts'
import { Orbit } from '../parts/Orbit.tsx'
import { PhaseIcon } from './PhaseIcon.tsx'

interface PhaseBandProps {
  phase: RunPhase
  /** The run is in it now. */
  live: boolean
  label: string
  count: number
  startAt: number
  endAt: number
  children: ReactNode
}

/** Neighbouring rows of one kind of work, on the rail. */
export function PhaseBand({ phase, live, label, count, startAt, endAt, children }: PhaseBandProps) {
  const digits = useNumerals()
  const word = phase.toUpperCase()
  return (
    // Not a landmark: a long conversation has hundreds of them.
    // biome-ignore lint/a11y/useSemanticElements: a fieldset groups fields, not steps
    <div
      role="group"
      className={live ? 'band is-live' : 'band'}
      data-phase={phase}
      aria-label={`${word} — ${label}`}
    >
      <div className="band-node">
        {phase === 'think' ? <Orbit size={16} live={live} /> : <PhaseIcon phase={phase} size={13} />}
      </div>
      <header className="band-head">
        <span className="tag" dir="ltr">
          {word}
        </span>
        <span className="band-label" dir="auto">
          {label}
        </span>
        <span className="band-meta">
          {live ? <LiveTime since={startAt} /> : <BandTime ms={endAt - startAt} />}
          <span>{digits(count)}</span>
        </span>
      </header>
      <div className="band-rows">{children}</div>
    </div>
  )
}

function LiveTime({ since }: { since: number }) {
  const ms = useNow(1000) - since
  return ms < 1000 ? null : <span dir="ltr">{formatStepTime(ms)}</span>
}

/** A band that took no time to speak of shows none. */
const BandTime = ({ ms }: { ms: number }) => (ms < 400 ? null : <span dir="ltr">{formatStepTime(ms)}</span>)
