/*
 * Shows one run as a button with its title, time, number of events and outcome, and below it the
 * events once it is open. Whether it is open is decided by the parent, while the events are loaded
 * by JournalEvents, which is mounted only as long as the row is unfolded. Closing a row therefore
 * forgets how many events were asked for, and opening it starts again from the first portion.
 */
import { ChevronDown } from 'lucide-react'
import { useState } from 'react'
import type { JournalSummary } from '../../../../../shared/journal.ts'
import { useLoad } from '../../../../hooks/useLoad.ts'
import { useNumerals, useT } from '../../../../hooks/useT.ts'
import { formatClockTime, formatDay } from '../../../../lib/format/timeOfDay.ts'
import { useAppStore } from '../../../../store/appStore.ts'
import { ask } from '../../../../store/bridge.ts'
import { Button } from '../../../ui/Button.tsx'
import { classes } from '../../../ui/classes.ts'
import { Stamp } from '../../../ui/marks.tsx'
import { ItemList } from '../../kit/ItemList.tsx'
import { JournalEventRow } from './JournalEventRow.tsx'
import { journalStamp } from './stamp.ts'

/** Events that are read when a journal is opened, and with each click for more. */
const FIRST = 40
const MORE = 100

interface JournalRowProps {
  journal: JournalSummary
  title: string
  isAtWork: boolean
  isOpen: boolean
  onToggle: () => void
}

/** The journal of one run, which unfolds event by event. */
export function JournalRow({ journal, title, isAtWork, isOpen, onToggle }: JournalRowProps) {
  const t = useT()
  const digits = useNumerals()
  const language = useAppStore((s) => s.settings.language)
  const { at, outcome, events } = journal
  // A run without an outcome counts as unfinished only if it is not at work. The same answer
  // drives the dot, the stamp and the note above the events.
  const stamp = journalStamp(outcome, isAtWork, t)
  const shownTitle = title || t('jn.noTask')
  return (
    <li className={classes('journal', isOpen && 'is-open')}>
      <button type="button" className="item-row" aria-expanded={isOpen} title={shownTitle} onClick={onToggle}>
        <i className={classes('dot', stamp.isUnfinished ? 'dot-live is-warn' : 'dot-acc')} />
        <span className="item-texts">
          <bdi>{shownTitle}</bdi>
          <span dir="ltr">
            {digits(formatDay(at, language))} · {digits(formatClockTime(at, false))} ·{' '}
            <bdi>{digits(t('jn.evCount', null, { n: events }))}</bdi>
          </span>
        </span>
        <span className="item-end">
          <Stamp tone={stamp.tone} title={stamp.title}>
            {stamp.label}
          </Stamp>
          <ChevronDown size={14} className="journal-fold" aria-hidden />
        </span>
      </button>
      {isOpen && <JournalEvents journal={journal} isUnfinished={stamp.isUnfinished} />}
    </li>
  )
}

function JournalEvents({ journal, isUnfinished }: { journal: JournalSummary; isUnfinished: boolean }) {
  const t = useT()
  const digits = useNumerals()
  // Doubles as the test for more: the button stays while the events fill the cap. With 60 events,
  // 40 fill the first cap of 40; the next cap is 140, the 60 don't fill it, and the button goes.
  const [cap, setCap] = useState(FIRST)
  // A larger cap asks for the whole stretch again, not just for the added part, so the answer
  // replaces the list and nothing has to be joined.
  const events = useLoad(() => ask('journalRead', journal.file, cap), [journal, cap])
  const shown = events.data?.length ?? 0
  // The list grows at its older end, so a row is known by its distance from the newer one.
  const data = events.data?.map((event, at) => ({ event, no: shown - at })) ?? null
  // The summary may be older than the events just read. With 42 in the summary and 45 read, the
  // total is 45, so the line can't claim to show more than there are.
  const count = { a: shown, b: Math.max(journal.events, shown) }
  return (
    <div className="journal-events">
      {isUnfinished && <p className="journal-note">{t('jn.unfinishedNote')}</p>}
      <p className="eyebrow">
        {t('jn.timeline')}
        {shown > 0 && <bdi> · {digits(t('jn.shown', null, count))}</bdi>}
      </p>
      <div className="journal-scroll" dir="ltr">
        <ItemList
          of={{ ...events, data, error: events.error && `${t('jn.evFailed')}: ${events.error}` }}
          empty={t('jn.emptyEvents')}
        >
          {({ event, no }) => <JournalEventRow key={no} event={event} />}
        </ItemList>
      </div>
      {shown >= cap && (
        <Button disabled={events.loading} onClick={() => setCap(cap + MORE)}>
          {t('jn.more')}
        </Button>
      )}
    </div>
  )
}
