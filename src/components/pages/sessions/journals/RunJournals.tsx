/*
 * Lists the latest runs with a button to read them again, and lets one of them be unfolded at a
 * time. The journals come over the bridge, while the conversations come from the parent and serve
 * only to find titles. Which run is at work is taken from the store, and each row needs that to
 * tell a live run from one that broke off.
 */
import { RefreshCw } from 'lucide-react'
import { useState } from 'react'
import type { SessionMeta } from '../../../../../shared/session.ts'
import { useLoad } from '../../../../hooks/useLoad.ts'
import { useNumerals, useT } from '../../../../hooks/useT.ts'
import { useAppStore } from '../../../../store/appStore.ts'
import { ask } from '../../../../store/bridge.ts'
import { IconButton } from '../../../ui/Button.tsx'
import { classes } from '../../../ui/classes.ts'
import { SectionTitle } from '../../../ui/marks.tsx'
import { ItemList } from '../../kit/ItemList.tsx'
import { JournalRow } from './JournalRow.tsx'
import { journalTitle } from './stamp.ts'

const SHOWN = 10

/** What the last runs have done, also those that were killed. */
export function RunJournals({ sessions }: { sessions: readonly SessionMeta[] }) {
  const t = useT()
  const digits = useNumerals()
  // Undefined when nothing runs, so no journal is taken to be at work. As the load depends on it,
  // the list is read again when a run starts and when it ends.
  const atWork = useAppStore((s) => (s.runStartedAt === null ? undefined : s.session?.id))
  // A run that has ended would otherwise go on to read as unfinished.
  const journals = useLoad(() => ask('journalList', SHOWN), [atWork])
  // Holds the file of the unfolded journal, not its place, so the same one stays open when a new
  // run is added to the list.
  const [open, setOpen] = useState<string | null>(null)
  // `journalTitle` looks here for the title of the conversation when the journal itself names no
  // request.
  const titles = new Map(sessions.map(({ id, title }) => [id, title]))
  return (
    <section className="journals" aria-label={t('jn.title')}>
      <SectionTitle no="05" title={t('jn.title')}>
        {journals.data && <span className="session-count">({digits(journals.data.length)})</span>}
        <IconButton aria-label={t('jn.refresh')} title={t('jn.refresh')} onClick={journals.reload}>
          <RefreshCw size={13} className={classes(journals.loading && 'turning')} aria-hidden />
        </IconButton>
      </SectionTitle>
      <ItemList
        of={{ ...journals, error: journals.error && `${t('jn.failed')}: ${journals.error}` }}
        empty={t('jn.none')}
      >
        {(journal) => (
          <JournalRow
            key={journal.file}
            journal={journal}
            title={journalTitle(journal, titles)}
            isAtWork={journal.sessionId === atWork}
            isOpen={journal.file === open}
            onToggle={() => setOpen(journal.file === open ? null : journal.file)}
          />
        )}
      </ItemList>
    </section>
  )
}
