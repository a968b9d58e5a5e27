/*
 * Shows the active goal with a figure, a stamp and a meter, or nothing without a goal. The goal's
 * own percentage decides the meter and the stamp, and the share of completed tasks does so where
 * it has none. The figure prefers the tasks: a goal at 40 with 3 of 4 tasks done reads 3/4 over a
 * meter at 40.
 */
import { Target, X } from 'lucide-react'
import { useNumerals, useT } from '../../../hooks/useT.ts'
import { useAppStore } from '../../../store/appStore.ts'
import { IconButton } from '../../ui/Button.tsx'
import { Stamp } from '../../ui/marks.tsx'

/** What the conversation is to achieve, and how near that is. */
export function GoalBanner() {
  const t = useT()
  const digits = useNumerals()
  const active = useAppStore((s) => s.activeGoal)
  const total = useAppStore((s) => s.todos.length)
  // Counted inside the selector, because equal numbers cause no new render, while a filtered list
  // would be a new array each time.
  const done = useAppStore((s) => s.todos.filter(({ status }) => status === 'completed').length)
  const clearGoal = useAppStore((s) => s.clearGoal)
  if (!active?.goal) return null
  // Kept within 0 and 100, so 120 becomes 100. Null means that the goal told nothing, which is not
  // the same as a told 0.
  const told = typeof active.pct === 'number' ? Math.min(100, Math.max(0, Math.round(active.pct))) : null
  const percent = told ?? (total > 0 ? Math.round((done / total) * 100) : null)
  const isDone = percent !== null && percent >= 100
  return (
    <section role="status" className="goal-banner">
      <div className="dock-line">
        <Target size={13} aria-hidden />
        <span className="tag">{t('goal.title')}</span>
        <span className="dock-text" dir="auto" title={active.goal}>
          {active.goal}
        </span>
        <span className="dock-figure" dir="ltr">
          {digits(total > 0 ? `${done}/${total}` : told === null ? '—' : `${told}%`)}
        </span>
        <Stamp tone={isDone ? 'ok' : 'acc'}>{t(isDone ? 'goal.stateDone' : 'goal.stateActive')}</Stamp>
        <IconButton aria-label={t('goal.clear')} title={t('goal.clear')} onClick={() => void clearGoal()}>
          <X size={13} aria-hidden />
        </IconButton>
      </div>
      <Meter percent={percent === null ? 6 : Math.max(4, percent)} />
    </section>
  )
}

/** As wide as its place. A little of it is always filled, so that it is seen to be one. */
export const Meter = ({ percent }: { percent: number }) => (
  <div className="meter" aria-hidden>
    <span style={{ inlineSize: `${percent}%` }} />
  </div>
)
