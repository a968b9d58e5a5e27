/*
 * Draws one mark for each phase of the current run and a count of those begun. The selector
 * stepStates packs the states into one string, which the component splits again, so both sides
 * rely on the order of RUN_PHASES.
 */
import { useNumerals, useT } from '../../hooks/useT.ts'
import { RUN_PHASES, runSteps } from '../../lib/run/phases.ts'
import { useAppStore } from '../../store/appStore.ts'
import type { AppState } from '../../store/state.ts'
import { SendingIndicator } from './SendingIndicator.tsx'

/** How far the run has come. */
export function RunProgress() {
  const t = useT()
  const digits = useNumerals()
  const states = useAppStore(stepStates)
  if (!states) return null
  const steps = states.split(' ')
  // Whatever is not pending counts as begun: with four phases of which one is pending, the row
  // reads 3/4.
  const begun = steps.filter((state) => state !== 'pending').length
  return (
    <section className="run-progress" aria-label={t('comp.runProgress')}>
      <SendingIndicator />
      <span className="tag">{t('comp.runLabel')}</span>
      {RUN_PHASES.map((phase, at) => (
        <i key={phase} className={`run-mark is-${steps[at]}`} />
      ))}
      <span>
        <bdi dir="ltr">{digits(`${begun}/${RUN_PHASES.length}`)}</bdi> <span>{t('comp.phases')}</span>
      </span>
    </section>
  )
}

/** As one text, so that only a change of a step is one. */
function stepStates({ running, runStartedAt, session }: AppState): string {
  // The empty text is falsy, so the component draws nothing without a run or a session.
  if (!running || !session) return ''
  const steps = runSteps(session.messages, runStartedAt ?? 0)
  return RUN_PHASES.map((phase) => steps[phase]).join(' ')
}
