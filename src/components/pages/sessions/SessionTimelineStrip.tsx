import type { SessionMeta } from '../../../../shared/session.ts'
import { useNumerals, useT } from '../../../hooks/useT.ts'
import { formatDay } from '../../../lib/format/timeOfDay.ts'
import { twoDigits } from '../../../lib/format/twoDigits.ts'
import { useAppStore } from '../../../store/appStore.ts'
import { Figure, Mark } from '../kit/Figure.tsx'
import type { SessionState } from './groups.ts'

const SHOWN = 8
const WIDTH = 720

interface SessionTimelineStripProps {
  /** All of them, the newest first. */
  sessions: readonly SessionMeta[]
  stateOf: (session: SessionMeta) => SessionState
}

/** The last conversations on a line, the oldest on the left. */
export function SessionTimelineStrip({ sessions, stateOf }: SessionTimelineStripProps) {
  const t = useT()
  const digits = useNumerals()
  const language = useAppStore((s) => s.settings.language)
  const shown = sessions.slice(0, SHOWN).reverse()
  const count = digits(twoDigits(sessions.length))
  return (
    <Figure
      label={t('hgs.sess.timeline')}
      caption={`${t('hgs.sess.timelineLabel')} · ${count}`}
      className="session-timeline"
      // It is as long as the page is wide. Its height is that of its letters, whatever the length.
      size={[WIDTH, 1]}
    >
      <path d={`M0 0H${WIDTH}`} className="fig-axis" />
      {shown.map((session, at) => {
        const state = stateOf(session)
        const x = ((at + 0.5) * WIDTH) / shown.length
        const day = digits(formatDay(session.updatedAt, language))
        return (
          <Mark
            key={session.id}
            no={at}
            tip={session.title || session.id}
            {...((state === 'run' || state === 'idle') && { className: 'is-now' })}
          >
            <circle cx={x} data-status={state === 'empty' ? 'idle' : state} />
            <text x={x} dy="2.3em" textAnchor="middle">
              {day}
            </text>
          </Mark>
        )
      })}
    </Figure>
  )
}
