/*
 * Shows the job that runs next, with its run time, its cadence and a countdown. A job with a
 * `nextRun` goes to Countdown, which reads the clock, works out the texts and the percentage and
 * hands them to Clockwork to draw. Without such a time Clockwork gets dashes and an empty bar, so
 * the panel keeps its shape.
 */
import { Clock } from 'lucide-react'
import { useState } from 'react'
import type { ScheduleJob } from '../../../../shared/schedule.ts'
import { useNow } from '../../../hooks/useNow.ts'
import { useNumerals, useT } from '../../../hooks/useT.ts'
import { cronCadenceLabel } from '../../../lib/format/cadence.ts'
import { formatCountdown, formatRunTime } from '../../../lib/format/schedule.ts'
import { classes } from '../../ui/classes.ts'
import { ProgressBar } from '../../ui/marks.tsx'

/** What runs next, and how long that takes. Nothing else on the page hears the seconds. */
export function NextRun({ job, isKnown }: { job: ScheduleJob | undefined; isKnown: boolean }) {
  const t = useT()
  return (
    <section className="panel next-run" aria-label={t('sch.hero.label')}>
      <div className="eyebrow next-run-label">
        <span className={classes('dot', job && 'dot-live')} />
        {t('sch.hero.label')}
      </div>
      <div className="next-run-job">
        <h3>
          <bdi>{job?.name ?? (isKnown ? t('sch.hero.empty') : '—')}</bdi>
        </h3>
        {job ? (
          <p>
            <Clock size={13} aria-hidden />
            <span>
              <bdi>{formatRunTime(job.nextRun)}</bdi> · <bdi>{cronCadenceLabel(job.cron, t)}</bdi>
            </span>
          </p>
        ) : (
          <p>{isKnown ? t('sch.hero.emptySub') : '\u00a0'}</p>
        )}
      </div>
      {job?.nextRun ? (
        // A new target begins with a full bar.
        <Countdown key={`${job.id} ${job.nextRun}`} until={job.nextRun} />
      ) : (
        <Clockwork left="--:--:--" percent={0} minutes="—" />
      )}
    </section>
  )
}

function Countdown({ until }: { until: number }) {
  const t = useT()
  const digits = useNumerals()
  const now = useNow(1000)
  // The time of the first render, kept because the setter is dropped. The bar is measured from
  // here, not from the last run: with `since` at 0 s, `until` at 200 s and `now` at 50 s, 150 s
  // are left and the bar stands at 75.
  const [since] = useState(now)
  const left = Math.max(0, until - now)
  // Minutes are rounded up, so 61 seconds read as 2. The inner `Math.max` keeps a target that is
  // due at mount from dividing 0 by 0.
  return (
    <Clockwork
      left={digits(formatCountdown(left))}
      percent={Math.round(Math.min(1, left / Math.max(1, until - since)) * 100)}
      minutes={`${digits(Math.ceil(left / 60_000))} ${t('time.m')} ${t('sch.hero.left')}`}
    />
  )
}

function Clockwork({ left, percent, minutes }: { left: string; percent: number; minutes: string }) {
  const t = useT()
  return (
    <>
      <div className="next-run-left" role="timer" dir="ltr">
        {left}
      </div>
      <div className="next-run-bar">
        <span className="eyebrow">{t('sch.hero.progress')}</span>
        <ProgressBar label={t('sch.hero.progress')} percent={percent} />
        <span>{minutes}</span>
      </div>
    </>
  )
}
