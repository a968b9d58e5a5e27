/*
 * Gathers the goal, the subagents at work and the number of queued messages from the store into
 * one card. The subagents come from two records, progress and ledger, which are joined by id
 * before the card decides whether to appear.
 */
import { useT } from '../../hooks/useT.ts'
import { useAppStore } from '../../store/appStore.ts'
import { Stamp } from '../ui/marks.tsx'

/** What is being worked on. Absent while nothing is. */
export function RunningNow() {
  const t = useT()
  const running = useAppStore((s) => s.running)
  const goal = useAppStore((s) => s.activeGoal)
  const subagents = useSubagentsAtWork()
  const queued = useAppStore((s) => s.queuedCount)
  // A goal alone does not bring the card up; it needs a run, a subagent or something queued. This
  // return must stay below the hooks, which React expects in the same order at each render.
  if (!running && subagents.length === 0 && queued === 0) return null
  // The plain working row is a stand-by for a run that has neither goal nor subagents to show.
  return (
    <section className="aurora-panel card" aria-label={t('home.running')}>
      <header className="card-head">
        <h2>{t('home.running')}</h2>
        {queued > 0 && <Stamp tone="acc">{t('home.queued', null, { n: queued })}</Stamp>}
      </header>
      {goal && (
        <div className="now-row">
          <i className="dot dot-acc" />
          <span dir="auto">{goal.goal}</span>
          {typeof goal.pct === 'number' && <b dir="ltr">{Math.round(goal.pct)}%</b>}
        </div>
      )}
      {subagents.map(({ id, label, done, total }) => (
        <div key={id} className="now-row">
          <i className="dot dot-agent" />
          <span dir="auto">{label}</span>
          <b dir="ltr">
            {done}/{total}
          </b>
        </div>
      ))}
      {!goal && subagents.length === 0 && running && (
        <div className="now-row">
          <i className="dot dot-live" />
          <span>{t('chat.working')}</span>
        </div>
      )}
    </section>
  )
}

/** One that has failed never comes to its end, but the ledger knows. */
function useSubagentsAtWork() {
  const progress = useAppStore((s) => s.subagentProgress)
  const records = useAppStore((s) => s.subagents)
  // Progress without a record counts as still at work, since only a known end takes it out.
  const ended = new Set(records.filter(({ status }) => status !== 'running').map(({ id }) => id))
  // 48 of 48 is dropped and 2 of 48 stays. A total of 0 is kept on purpose, as 0 < 0 would hide a
  // subagent that has no count yet.
  return Object.entries(progress)
    .map(([id, { label, done, total }]) => ({ id, label, done, total }))
    .filter(({ id, done, total }) => !ended.has(id) && (total === 0 || done < total))
}
