/*
 * Shows the first three timed jobs in the order of `jobsByNextRun`. Mounting asks the store to
 * load the jobs, and the rows are drawn from the store's list, so a later change there shows here
 * too. A click on a row opens the job's session, if it has one.
 */
import { useEffect, useMemo } from 'react'
import { useT } from '../../../hooks/useT.ts'
import { useAppStore } from '../../../store/appStore.ts'
import { showSession } from '../../../store/conversation/showSession.ts'
import { jobsByNextRun } from '../../pages/schedule/jobs.ts'
import { Button } from '../../ui/Button.tsx'
import { Stamp } from '../../ui/marks.tsx'
import { Panel, type SectionHead } from './Panel.tsx'

const SHOWN = 3

/** The jobs that run next, whatever folder they are about. */
export function Scheduled(head: SectionHead) {
  const t = useT()
  const jobs = useAppStore((s) => s.scheduledJobs)
  const { loadJobs, setScheduled } = useAppStore.getState()
  // `void` keeps the result from being returned, as React would take it for the clean-up function.
  useEffect(() => void loadJobs(), [loadJobs])
  // A job without a trigger counts as timed, like one of kind `cron`. The filter has to come
  // before the cut, else jobs that wait for something else could take up the three places.
  const next = useMemo(
    () =>
      // The others wait for something to happen.
      jobsByNextRun(jobs.filter(({ trigger }) => !trigger || trigger.kind === 'cron')).slice(0, SHOWN),
    [jobs],
  )
  return (
    <Panel {...head}>
      {next.length === 0 && (
        <>
          <p className="hint">{t('wscc.schedEmpty')}</p>
          <Button onClick={() => setScheduled(true)}>{t('wscc.schedNew')}</Button>
        </>
      )}
      {next.map(({ id, name, prompt, enabled, cron, nextRun: at, sessionId }) => (
        <button
          key={id}
          type="button"
          className="ws-row"
          title={prompt}
          onClick={() => sessionId && void showSession(sessionId)}
        >
          <Stamp tone={enabled ? 'acc' : 'default'}>
            {t(enabled ? 'sched.state.active' : 'sched.state.paused')}
          </Stamp>
          <span dir="auto">{name}</span>
          <time title={cron}>{at ? new Date(at).toLocaleString([], WHEN) : '—'}</time>
        </button>
      ))}
    </Panel>
  )
}

/**
 * `as const` keeps values such as 'short' as literal types, which the options of `toLocaleString`
 * ask for.
 */
const WHEN = { month: 'short', day: 'numeric', hour: '2-digit', minute: '2-digit' } as const
