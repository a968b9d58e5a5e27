/*
 * Shows the recent days as a small bar chart, followed by averages and totals for the same days.
 * The bars are scaled by largestCost and drawn by DayMark, while summaryOf supplies the figures
 * for the stamps and the remark below. When nothing ran, the chart and stamps stay and a status
 * message is added.
 */
import { useT, useText } from '../../../hooks/useT.ts'
import { formatUsd } from '../../../lib/format/money.ts'
import { SectionTitle, Stamp } from '../../ui/marks.tsx'
import { Figure } from '../kit/Figure.tsx'
import { DayMark } from './DayMark.tsx'
import { type DayBucket, groupedNumber, largestCost, summaryOf } from './days.ts'

/**
 * The figure widens with the list: 14 days make 14 × 24 = 336 units. Of the 82 units in height,
 * the bars take the top 64 and the labels start at 70.
 */
const [SLOT, PLOT_HEIGHT, HEIGHT] = [24, 64, 82]

/** The last days in small, and what they make of a month. */
export function DaysPanel({ days }: { days: readonly DayBucket[] }) {
  const t = useT()
  const text = useText()
  // Sets the full height of a bar. Days that cost anything get at least 5 percent of it, or 3.2
  // units, so a cheap day beside a dear one still shows; days without cost get a stub of 2
  // percent, 1.28 units.
  const largest = largestCost(days)
  // Covers just the days passed in, so the monthly cost is a projection from this window and not a
  // sum over a calendar month.
  const { runs, tokens, costPerDay, costPerMonth } = summaryOf(days)
  return (
    <section className="panel">
      <SectionTitle title={t('usage.14day')} />
      <Figure label={t('usage.14day')} size={[days.length * SLOT, HEIGHT]}>
        {days.map((day, at) => (
          <DayMark
            key={day.key}
            day={day}
            no={at}
            slot={{ x: at * SLOT, y: 0, width: SLOT, height: PLOT_HEIGHT }}
            width={SLOT - 6}
            height={(PLOT_HEIGHT * (day.costUsd > 0 ? Math.max(5, (day.costUsd / largest) * 100) : 2)) / 100}
          />
        ))}
        {days.map(
          ({ key, label, isToday }, at) =>
            (Number(label) % 3 === 1 || isToday) && (
              <text
                key={key}
                x={at * SLOT + SLOT / 2}
                y={PLOT_HEIGHT + 6}
                textAnchor="middle"
                dominantBaseline="hanging"
              >
                {label}
              </text>
            ),
        )}
      </Figure>
      <div className="usage-stamps">
        <Stamp title={t('usage.avgDay')}>
          {t('usage.avgDayShort')} <bdi>{formatUsd(costPerDay)}</bdi>
        </Stamp>
        <Stamp title={t('usage.projected')}>
          {t('usage.projectedShort')} <bdi>{formatUsd(costPerMonth)}</bdi>
        </Stamp>
        <Stamp title={t('usage.windowRuns')}>
          <bdi>{groupedNumber(runs)}</bdi> {t('usage.runs')}
        </Stamp>
      </div>
      <p className="usage-remark">
        <bdi>{groupedNumber(tokens)} tok</bdi> {text({ en: '/ 14d', ar: '/ 14 يوماً' })}
      </p>
      {runs === 0 && (
        <p role="status" className="usage-remark">
          {t('usage.empty')}
        </p>
      )}
    </section>
  )
}
