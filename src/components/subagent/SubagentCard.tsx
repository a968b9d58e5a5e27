/*
 * Draws one subagent as a list item: its state, progress while it runs, facts, outcome and
 * actions. The card keeps no state; the parent says whether the prompt is unfolded and is told
 * when the button is pressed. Detail and retry go through the store by id.
 */
import { ChevronDown } from 'lucide-react'
import type { SubagentRecord } from '../../../shared/run/subagents.ts'
import { useNumerals, useT } from '../../hooks/useT.ts'
import { formatDurationMs } from '../../lib/format/durations.ts'
import { shortTimeAgo } from '../../lib/format/relativeTime.ts'
import { twoDigits } from '../../lib/format/twoDigits.ts'
import { useAppStore } from '../../store/appStore.ts'
import { subagentPercent } from '../chat/team/team.ts'
import { Button } from '../ui/Button.tsx'
import { classes } from '../ui/classes.ts'
import { ProgressBar, Stamp } from '../ui/marks.tsx'
import { RetryButton } from './RetryButton.tsx'
import { hasFailed } from './timeline.ts'

/**
 * One tone for each status. The status also forms the text key of the stamp, so a new one needs
 * both.
 */
const TONES = { running: 'default', done: 'ok', error: 'bad', aborted: 'bad' } as const

interface SubagentCardProps {
  row: SubagentRecord
  no: number
  /** What it was asked is on show. */
  isUnfolded: boolean
  onUnfold: () => void
}

export function SubagentCard({ row, no, isUnfolded, onUnfold }: SubagentCardProps) {
  const t = useT()
  const digits = useNumerals()
  const { id, label, description, status, prompt } = row
  // The error of a failed one, the summary of a finished one. While it runs this is false, and
  // like an empty text it draws no paragraph.
  const outcome = hasFailed(status) ? row.error : status === 'done' && row.summary
  return (
    <li className="panel subagent-card">
      <header>
        <span className="sec-no">{digits(twoDigits(no))}</span>
        <strong dir="auto" title={label}>
          {label}
        </strong>
        <Stamp tone={TONES[status]}>{t(`sa.${status}.st`)}</Stamp>
      </header>
      {description && description !== label && (
        <p>
          <bdi>{description}</bdi>
        </p>
      )}
      {status === 'running' && <ProgressBar label={t('sa.running')} percent={subagentPercent(row)} />}
      <Facts row={row} />
      {outcome && (
        <p className={classes('subagent-outcome', hasFailed(status) && 'is-bad')}>
          <bdi>{outcome}</bdi>
        </p>
      )}
      <footer>
        <Button variant="ghost" aria-expanded={isUnfolded} onClick={onUnfold}>
          {t('sa.prompt')}
          <ChevronDown size={13} className={classes(isUnfolded && 'is-turned')} aria-hidden />
        </Button>
        <Button
          variant="ghost"
          title={t('sad.title')}
          onClick={() => useAppStore.getState().openSubagentDetail(id)}
        >
          {t('sa.openDetail')}
        </Button>
        {hasFailed(status) && <RetryButton id={id} />}
      </footer>
      {isUnfolded && <pre dir="auto">{prompt || t('sad.noPrompt')}</pre>}
    </li>
  )
}

/**
 * The line of small facts. An id of more than 10 characters is cut to its first 8, with the whole
 * in the title; one of 9 or 10 stays as it is. A start time of 0 shows no age, and a first
 * attempt, counted as 0, shows no retry stamp.
 */
function Facts({ row }: { row: SubagentRecord }) {
  const digits = useNumerals()
  const language = useAppStore((s) => s.settings.language)
  const { id, role, done, total, startedAt, background, attempt } = row
  return (
    <p className="subagent-facts">
      <code dir="ltr">{role}</code>
      <code dir="ltr" title={id}>
        #{id.length > 10 ? id.slice(0, 8) : id}
      </code>
      <span dir="ltr">
        {digits(done)}/{digits(total)} · {digits(subagentPercent(row))}%
      </span>
      <span dir="ltr">{digits(durationOf(row))}</span>
      {startedAt > 0 && <span>{digits(shortTimeAgo(startedAt, language))}</span>}
      {background && <Stamp title="background subagent">BG</Stamp>}
      {attempt > 0 && (
        <Stamp title="retry count" dir="ltr">
          ↻{digits(attempt)}
        </Stamp>
      )}
    </p>
  )
}

export function durationOf({ durationMs, startedAt, endedAt }: SubagentRecord): string {
  // A recorded duration wins, even 0, as `??` passes over only null and undefined. Otherwise the
  // times decide: 1000 to 4500 gives 3500 ms. Without an end it is 0.
  const ms = durationMs ?? (endedAt ? endedAt - startedAt : 0)
  // Zero or less becomes a dash, so one that still runs without a recorded duration shows no time.
  return ms > 0 ? formatDurationMs(ms) : '—'
}
