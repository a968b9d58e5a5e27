/*
 * Sets today's runs, tokens and cost beside the average of recent days, and shows how long the
 * user has been active without a gap. TodayPanel works on the prepared day buckets and takes the
 * last one as today. Streaks reads the usage log itself, so a streak isn't limited to the days in
 * those buckets. The gauge merely informs; nothing depends on it.
 */
import { Activity, Coins, Flame, Hash, Trophy } from 'lucide-react'
import type { UsageDay } from '../../../../shared/settings/settings.ts'
import { useT, useText } from '../../../hooks/useT.ts'
import { formatUsd } from '../../../lib/format/money.ts'
import { MetricTile } from '../../ui/MetricTile.tsx'
import { SectionTitle } from '../../ui/marks.tsx'
import { activeDays, currentStreak, type DayBucket, groupedNumber, longestStreak, summaryOf } from './days.ts'
import { Fact, Gauge } from './Fact.tsx'
import { UNKNOWN } from './texts.ts'

const COMPARED = {
  en: 'Today vs your 14-day average — informational only, nothing stops',
  ar: 'اليوم مقارنةً بمتوسط 14 يوماً — للعلم فقط، لا شيء يتوقف',
}

/** Today's account, beside what is usual. */
export function TodayPanel({ days }: { days: readonly DayBucket[] }) {
  const t = useT()
  const text = useText()
  // The defaults apply when the list is empty, so the panel still renders, with zero runs and with
  // tokens and cost as UNKNOWN.
  const { runs = 0, tokens = 0, costUsd = 0 } = days.at(-1) ?? {}
  // Scales the gauge: 3 runs against an average of 4 fill 75 percent. An average below 1 counts as
  // 1, which avoids dividing by zero, and more runs than usual stop at 100 while the text still
  // gives the real number.
  const { runsPerDay } = summaryOf(days)
  const average = `${text({ en: 'avg', ar: 'المتوسط' })} ${runsPerDay.toFixed(1)}`
  return (
    <section className="panel">
      <SectionTitle title={t('usage.today')} />
      <dl className="usage-facts">
        <Fact icon={Activity} label={t('usage.runs')} value={groupedNumber(runs)} />
        <Fact icon={Hash} label={t('usage.tokens')} value={tokens ? groupedNumber(tokens) : text(UNKNOWN)} />
        <Fact icon={Coins} label={t('usage.cost')} value={costUsd ? formatUsd(costUsd) : text(UNKNOWN)} />
      </dl>
      <Gauge
        label={text(COMPARED)}
        figures={`${groupedNumber(runs)} · ${average}`}
        percent={Math.min(100, (runs / Math.max(1, runsPerDay)) * 100)}
      />
      <p className="usage-remark">{t('usage.logSource')}</p>
    </section>
  )
}

/** How many days in a row something ran. */
export function Streaks({ log, today }: { log: readonly UsageDay[]; today: string }) {
  const t = useT()
  // Both streaks use this one list, so they agree on which days count. Only the current one needs
  // to know today's date.
  const days = activeDays(log)
  const inDays = (count: number) => `${count} ${t('usage.streak.days')}`
  return (
    <div className="panel tiles usage-streaks">
      <MetricTile
        icon={<Flame size={14} strokeWidth={1.7} aria-hidden />}
        label={t('usage.streak.current')}
        value={inDays(currentStreak(days, today))}
      />
      <MetricTile
        icon={<Trophy size={14} strokeWidth={1.7} aria-hidden />}
        label={t('usage.streak.longest')}
        value={inDays(longestStreak(days))}
      />
    </div>
  )
}
