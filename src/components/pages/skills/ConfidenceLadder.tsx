/*
 * Draws learned patterns as rungs on a scale from 0 to 100 percent, each with a dot at its
 * confidence. The patterns come from the store, are filtered, sorted and cut to a few, and xOf
 * turns both the ticks and the scores into positions, so dots and grid cannot drift apart.
 */
import { useNumerals, useText } from '../../../hooks/useT.ts'
import { useAppStore } from '../../../store/appStore.ts'
import { Figure, Mark } from '../kit/Figure.tsx'
import { LADDER } from './texts.ts'

/**
 * Rungs start at 25 and lie 28 apart, so the fifth is at 137, just above the axis at 141. A sixth
 * would fall below it.
 */
const SHOWN = 5
const [LEFT, RIGHT, AXIS] = [46, 518, 141]
const TICKS = [0, 25, 50, 75, 100]

/**
 * Scores outside 0 to 1 are held at the ends of the axis. For 0.5 the result is 46 + 472 × 0.5 =
 * 282.
 */
const xOf = (value: number): number => LEFT + (RIGHT - LEFT) * Math.min(1, Math.max(0, value))

/** How sure the program is of what it has learned: its strongest patterns, the surest on top. */
export function ConfidenceLadder() {
  const text = useText()
  const digits = useNumerals()
  const patterns = useAppStore((s) => s.dna?.patterns)
  // Scores that are not finite would upset the sorting. The filter also makes a new array, so
  // sorting in place leaves the store's list alone.
  const surest = (patterns ?? [])
    .filter(({ confidence }) => Number.isFinite(confidence))
    .sort((one, other) => other.confidence - one.confidence)
    .slice(0, SHOWN)
  return (
    <section className="panel skill-ladder">
      <Figure label={text(LADDER.name)} caption={text(LADDER.plate)} size={[540, 176]}>
        {TICKS.map((percent) => {
          const x = xOf(percent / 100)
          return (
            <g key={percent}>
              <path className="fig-grid" d={`M${x} 17V${AXIS}`} />
              <path className="fig-axis" d={`M${x} 133V${AXIS}`} />
              <text x={x} y={AXIS} dy="1.6em" textAnchor="middle">
                {digits(percent)}
              </text>
            </g>
          )
        })}
        <path className="fig-axis" d={`M${LEFT} ${AXIS}H${RIGHT}`} />
        {surest.map(({ id, confidence, text: pattern }, at) => {
          const y = 25 + 28 * at
          const x = xOf(confidence)
          const percent = digits(`${Math.round(confidence * 100)}%`)
          // There it would leave the drawing.
          const isAtEnd = x > 450
          // The label changes sides from about 86 percent: 0.85 gives 447.2 and keeps it on the
          // right, 0.86 gives 451.9.
          return (
            <Mark key={id} no={at} tip={`${pattern} · ${percent}`} {...(at === 0 && { className: 'is-now' })}>
              <path className="fig-axis" d={`M${LEFT} ${y}H${RIGHT}`} />
              <path className="fig-line" d={`M${x} ${y - 7}V${y + 7}`} />
              <circle cx={x} cy={y} />
              <text x={36} y={y} dy="0.35em" textAnchor="end">
                {digits(`0${at + 1}`)}
              </text>
              <text
                x={x}
                y={y}
                dx={isAtEnd ? '-0.8em' : '0.8em'}
                dy="0.35em"
                textAnchor={isAtEnd ? 'end' : 'start'}
              >
                {percent}
              </text>
            </Mark>
          )
        })}
        {surest.length === 0 && (
          <text x={LEFT} y={29}>
            {text(LADDER.empty)}
          </text>
        )}
      </Figure>
      <p className="hint">{text(LADDER.caption)}</p>
    </section>
  )
}
