import { textIn } from '../../../../../shared/base/text.ts'
import type { JournalLine, JournalSummary } from '../../../../../shared/journal.ts'
import type { Translate } from '../../../../i18n/translator.ts'
import { formatStepTime } from '../../../../lib/format/durations.ts'

export interface JournalStamp {
  label: string
  tone: 'acc' | 'bad' | 'warn' | 'default'
  title: string
  /** Nobody knows how it would have ended. */
  isUnfinished: boolean
}

/** How a run has ended. One that still works has no outcome either: `isAtWork` tells it from one that was killed. */
export function journalStamp(outcome: string | undefined, isAtWork: boolean, t: Translate): JournalStamp {
  if (outcome) {
    const [label, tone] = KNOWN.get(outcome) ?? [null, 'default']
    return { label: label ? t(label) : outcome.toUpperCase(), tone, title: outcome, isUnfinished: false }
  }
  if (isAtWork) return { label: t('sess.st.run'), tone: 'acc', title: t('sess.running'), isUnfinished: false }
  return { label: t('jn.st.unfinished'), tone: 'warn', title: t('jn.unfinishedNote'), isUnfinished: true }
}

const KNOWN = new Map<string, [label: string, tone: JournalStamp['tone']]>([
  ['completed', ['jn.st.done', 'acc']],
  ['aborted', ['jn.st.aborted', 'bad']],
])

/** Older files hold the kind of run in place of the request; there the title of the conversation says more. */
export const journalTitle = ({ task, sessionId }: JournalSummary, titles: ReadonlyMap<string, string>) =>
  (task === 'chat' && titles.get(sessionId)) || task

interface EventLook {
  tone?: 'ok' | 'bad' | 'warn' | 'acc'
  label: string
  /** Stands at the end of the row. */
  detail?: string
}

/** How a line of the journal is shown. */
export function eventLook(event: JournalLine, t: Translate): EventLook {
  const type = textIn(event.type)
  return EVENTS.get(type)?.(event, t) ?? { label: type || t('jn.ev.event') }
}

const EVENTS = new Map<string, (event: JournalLine, t: Translate) => EventLook>([
  ['run', ({ task }, t) => ({ tone: 'acc', label: t('jn.ev.start'), detail: textIn(task) })],
  [
    'tool',
    ({ name, ok, ms }) => ({
      tone: ok === true ? 'ok' : 'bad',
      label: textIn(name) || 'tool',
      ...(typeof ms === 'number' && { detail: formatStepTime(ms) }),
    }),
  ],
  [
    'continue',
    ({ round }, t) => ({
      tone: 'warn',
      label: typeof round === 'number' ? t('jn.ev.continue', null, { n: round }) : t('jn.ev.continuePlain'),
    }),
  ],
  [
    'finish',
    ({ outcome }, t) => {
      const end = textIn(outcome)
      if (!end) return { label: t('jn.ev.finish') }
      return { tone: end === 'completed' ? 'ok' : 'bad', label: t('jn.ev.finishOutcome', null, { o: end }) }
    },
  ],
])
