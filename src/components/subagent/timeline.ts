/*
 * Turns a record and its reported steps into dated, translated events: the launch, each new step
 * and, once there is an end time, the outcome. It reads no store and gets its translator and
 * digits from the caller.
 */
import type { SubagentRecord } from '../../../shared/run/subagents.ts'
import type { Translate } from '../../i18n/translator.ts'
import type { SubagentStep } from '../../store/state/workspace.ts'
import { subagentPersona } from '../chat/team/team.ts'

export interface TimelineEvent {
  at: number
  text: string
  kind: 'start' | 'step' | 'end' | 'warn'
}

/** What happened to a subagent, in order. */
export function timelineOf(
  record: SubagentRecord,
  steps: readonly SubagentStep[],
  t: Translate,
  digits: (value: number) => string,
): TimelineEvent[] {
  const { role, startedAt } = record
  // Keeps the first report of each done value, so 1, 1, 2 becomes 1, 2 and a text that comes only
  // with a repeat is lost.
  const fresh = steps.filter(({ done }, at) => steps.findIndex((one) => one.done === done) === at)
  const events: TimelineEvent[] = [
    { at: startedAt, text: t('sad.launched', null, { role: subagentPersona(role).name }), kind: 'start' },
    ...fresh.map(({ at, done, total, step }): TimelineEvent => {
      const place = t('sad.step', null, { n: digits(done), total: digits(total) })
      return { at: at || startedAt, text: step ? `${place} · ${step}` : place, kind: 'step' }
    }),
    ...endOf(record, steps.at(-1)?.done ?? record.total, t, digits),
  ]
  // The sort is stable, so a step with the launch's time stays after it.
  return events.sort((a, b) => a.at - b.at)
}

function endOf(
  { status, endedAt: at, error }: SubagentRecord,
  steps: number,
  t: Translate,
  digits: (value: number) => string,
): TimelineEvent[] {
  // Without an end time there is no closing event, whatever the status.
  if (!at) return []
  if (hasFailed(status)) return [{ at, text: error || t('sad.failed'), kind: 'warn' }]
  return [{ at, text: t('sad.finished', null, { n: digits(steps) }), kind: 'end' }]
}

export const hasFailed = (status: SubagentRecord['status']): boolean =>
  status === 'error' || status === 'aborted'
