/*
 * Lists the jobs that ran last, with a status dot, the time since the run and its message.
 * `recentRunsOf` picks and orders them: newest first, at most eight, and one row for a job however
 * often it ran.
 */
import type { ScheduleJob } from '../../../../shared/schedule.ts'
import { useT } from '../../../hooks/useT.ts'
import { timeAgoLabel } from '../../../lib/format/cadence.ts'
import { SectionTitle } from '../../ui/marks.tsx'
import { recentRunsOf } from './jobs.ts'

/**
 * A job that ran but has no status gets the dot for `ok`, by the default in the row below.
 */
const DOTS = { ok: 'dot-ok', error: 'dot-bad', running: 'dot-live' }

export function RecentRuns({ jobs, isKnown }: { jobs: readonly ScheduleJob[]; isKnown: boolean }) {
  const t = useT()
  const recent = recentRunsOf(jobs)
  return (
    <section className="panel">
      <SectionTitle title={t('sch.history.title')}>
        <span className="hint">{t('sch.history.note')}</span>
      </SectionTitle>
      {isKnown && recent.length === 0 && <p className="hint">{t('sch.history.empty')}</p>}
      {recent.length > 0 && (
        <ul className="recent-runs">
          {recent.map(({ id, name, lastRun, lastStatus = 'ok', lastMessage }) => (
            <li key={id}>
              <span className={`dot ${DOTS[lastStatus]}`} />
              <bdi title={name}>{name}</bdi>
              <bdi className="hint">{timeAgoLabel(lastRun, t)}</bdi>
              <bdi className="hint" title={lastMessage}>
                {lastMessage || lastStatus}
              </bdi>
            </li>
          ))}
        </ul>
      )}
    </section>
  )
}
