/*
 * Draws the gate as an SVG next to a tally of three counts. `ClassifierGateFigure` takes its
 * numbers as props and holds no state, so the tally changes when the parent renders again with new
 * ones. A count that is not known shows a dash and no strokes, while a real zero shows 0. `Gate`
 * takes no props: its shapes derive from the two constants, so a change to `GATE` moves the seal
 * and the teeth with it.
 */
import type { SecurityStatus } from '../../../../../shared/security.ts'
import { Stamp } from '../../../ui/marks.tsx'

const TEETH = 24
const MAX_STROKES = 8

/** The frame of the gate, and the seal that its two sides lead to. */
const GATE = { x: 6, y: 42, width: 278, height: 128 }
/**
 * Centred at x = 6 + 139 = 145 and y = 42 + 96 = 138. With radius 19 the circle ends at 157, above
 * the frame's bottom edge at 170.
 */
const SEAL = { x: GATE.x + GATE.width / 2, y: GATE.y + GATE.height * 0.75, r: 19 }

interface ClassifierGateFigureProps {
  status: SecurityStatus | null
  auditCount: number | undefined
}

/** The gate that every command line passes, and what it has decided so far. Its words are the same in both languages. */
export function ClassifierGateFigure({ status, auditCount }: ClassifierGateFigureProps) {
  // `as const` keeps each row a pair of label and count. Without it both would have the type
  // string | number | undefined, and `strokes` would not accept the value.
  const tally = [
    ['EVENTS', auditCount],
    ['BLOCKED', status?.blockedCommands],
    ['REDACTED', status?.redactionsThisSession],
  ] as const
  return (
    <figure className="gate" dir="ltr">
      <header>
        <span>بوابة التصنيف / CLASSIFIER GATE</span>
        <Stamp>{status ? status.terminalGuard.toUpperCase() : 'OFFLINE'}</Stamp>
      </header>
      <svg viewBox="0 0 600 190" role="img" aria-label="Gate diagram with a real verdict tally">
        <Gate />
        <text x={318} y={34} className="gate-title">
          VERDICT TALLY
        </text>
        {tally.map(([label, value], row) => (
          <g
            key={label}
            className="gate-row"
            transform={`translate(318 ${80 + row * 40})`}
            style={{ animationDelay: `${180 + row * 110}ms` }}
          >
            <text>{label}</text>
            <path className="gate-faint" d="M0 12H276" />
            <path className="gate-strokes" d={strokes(value ?? 0)} />
            <text x={276} textAnchor="end" className="gate-value">
              {value ?? '—'}
            </text>
          </g>
        ))}
      </svg>
      <figcaption>every shell line is classified before it runs · counts are live</figcaption>
    </figure>
  )
}

/**
 * One upright stroke per count, 12 units apart from x = 126, so 3 gives strokes at 126, 138 and
 * 150. The cap of eight ends them at 210, clear of the figure that is right-aligned at 276.
 */
const strokes = (count: number): string =>
  Array.from({ length: Math.min(count, MAX_STROKES) }, (_, at) => `M${126 + at * 12} 2V-14`).join('')

function Gate() {
  const { x, y, width, height } = GATE
  const [right, bottom] = [x + width, y + height]
  return (
    <>
      <path className="gate-frame" d={`M${x} ${y}H${right}V${bottom}H${x}Z`} />
      {Array.from({ length: TEETH }, (_, at) => {
        const isLong = at % 4 === 0
        // The half step centres each tooth in its share of the width: 278 / 24 is about 11.6, so
        // the first stands near x = 11.8 and none falls on a corner.
        const place = x + ((at + 0.5) * width) / TEETH
        return (
          <path
            key={place}
            className={isLong ? 'gate-drawn' : 'gate-drawn gate-faint'}
            pathLength={1}
            d={`M${place} ${y}v${isLong ? 18 : 10}`}
            style={{ animationDelay: `${(at % 6) * 60}ms` }}
          />
        )
      })}
      <path
        className="gate-drawn"
        pathLength={1}
        d={`M${x} ${y}L${SEAL.x - 14} ${SEAL.y - 14}M${right} ${y}L${SEAL.x + 14} ${SEAL.y - 14}`}
        style={{ animationDelay: '160ms' }}
      />
      <path
        className="gate-faint"
        d={`M${x} ${bottom}L${SEAL.x - SEAL.r} ${SEAL.y + 4}M${right} ${bottom}L${SEAL.x + SEAL.r} ${SEAL.y + 4}`}
      />
      <circle cx={SEAL.x} cy={SEAL.y} r={SEAL.r} className="gate-frame" />
      <path className="gate-check" d={`M${SEAL.x - 8} ${SEAL.y}l6 6l11 -12`} />
    </>
  )
}
