/*
 * Draws the cost of each day as an SVG chart of bars, with a line and a filled area laid over
 * them. Costs are scaled against the largest one, turned into points in the figure's own units,
 * and those points then feed the bars, the line, the area and the labels alike. DayMark draws the
 * bars and carries each day's tip. The order of the elements matters, since later SVG shapes cover
 * earlier ones: the area lies behind the bars, the line and today's dot in front.
 */
import { useText } from '../../../hooks/useT.ts'
import { formatUsd } from '../../../lib/format/money.ts'
import { Figure } from '../kit/Figure.tsx'
import { DayMark } from './DayMark.tsx'
import { type DayBucket, largestCost } from './days.ts'

const TEXTS = {
  label: { en: 'Daily usage cost chart', ar: 'مخطط تكلفة الاستخدام اليومية' },
  caption: { en: 'FIG. 02 / ACTUAL USAGE', ar: 'شكل 02 / الاستخدام الفعلي' },
  source: { en: '14 days · daily cost from your usage log', ar: '14 يوماً · التكلفة اليومية من سجل استخدامك' },
}

const [WIDTH, HEIGHT] = [560, 150]
/**
 * The 50 units on the left hold the cost labels, which end at x = 44. Below the plot, which ends
 * at y = 128, 22 units remain for ticks and day labels.
 */
const PLOT = { left: 50, top: 10, width: 502, height: 118 }
const BASE = PLOT.top + PLOT.height
/**
 * Counted by position from the oldest day, not by date: 0, 3, 6 and so on. Today gets its label
 * wherever it falls.
 */
const LABEL_EVERY = 3

/** What each of the last days has cost: a bar a day, and a line along them. */
export function CostChart({ days }: { days: readonly DayBucket[] }) {
  const text = useText()
  const largest = largestCost(days)
  // Fourteen days give slots of about 35.9 units and bars of about 16.5. The minimum of 3 keeps
  // bars visible if many more days are passed.
  const slot = PLOT.width / days.length
  const barWidth = Math.max(3, 0.46 * slot)
  const heightOf = (costUsd: number) => (costUsd / largest) * PLOT.height
  // SVG's y grows downwards, so heights are taken off BASE: a day at half the largest cost is 59
  // high and has y = 69. DayMark needs the slot's left edge, while the line and labels need its
  // middle, x.
  const points = days.map((day, at) => ({
    day,
    left: PLOT.left + at * slot,
    x: PLOT.left + at * slot + slot / 2,
    y: BASE - heightOf(day.costUsd),
  }))
  // Has no leading command, because the line path puts M before it, while the area path first
  // starts at the ground and joins it with L.
  const line = points.map(({ x, y }) => `${x.toFixed(1)} ${y.toFixed(1)}`).join('L')
  // Takes the last point as today, so the days must run from oldest to newest. It is undefined for
  // an empty list.
  const today = points.at(-1)
  // Without any costs, the lines above the ground would all say "$0.00".
  const levels = days.some(({ costUsd }) => costUsd > 0) ? [1, 0.5, 0] : [0]
  return (
    <section className="panel is-wide usage-costs">
      <div className="usage-costs-head">
        <span className="eyebrow">{text(TEXTS.caption)}</span>
        <span>{text(TEXTS.source)}</span>
      </div>
      <Figure label={text(TEXTS.label)} size={[WIDTH, HEIGHT]}>
        {levels.map((level) => (
          <g key={level}>
            <path
              className={level ? 'fig-grid' : 'fig-axis'}
              d={`M${PLOT.left} ${BASE - level * PLOT.height}h${PLOT.width}`}
            />
            <text x={44} y={BASE - level * PLOT.height} textAnchor="end" dominantBaseline="central">
              {formatUsd(level * largest)}
            </text>
          </g>
        ))}
        <g className="usage-line">
          <path className="fig-area" d={`M${points[0]?.x} ${BASE}L${line}L${today?.x} ${BASE}Z`} />
        </g>
        {points.map(({ day, left, y }, at) => (
          <DayMark
            key={day.key}
            day={day}
            no={at}
            slot={{ x: left, y: PLOT.top, width: slot, height: PLOT.height }}
            width={barWidth}
            height={day.costUsd > 0 ? Math.max(1, BASE - y) : 0.75}
          />
        ))}
        <g className="usage-line">
          <path className="fig-line" d={`M${line}`} />
        </g>
        {today && today.day.costUsd > 0 && (
          <circle className="usage-today" cx={today.x} cy={today.y} r={2.4} />
        )}
        {points.map(
          ({ day, x }, at) =>
            (at % LABEL_EVERY === 0 || day.isToday) && (
              <g key={day.key}>
                <path className="fig-axis" d={`M${x} ${BASE}v3`} />
                <text x={x} y={BASE + 6} textAnchor="middle" dominantBaseline="hanging">
                  {day.label}
                </text>
              </g>
            ),
        )}
      </Figure>
    </section>
  )
}
