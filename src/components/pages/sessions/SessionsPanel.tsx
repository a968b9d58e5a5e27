/*
 * Puts together the page of conversations: header, timeline, search field, grouped list and the
 * journals of runs. One load of the conversations feeds all of them, and the search narrows the
 * list but not the timeline or the journals. SessionList holds which row is being renamed and
 * passes the work of each action through `run`. An action that renames only opens the field in the
 * row; the new title comes back later through `rename`, which stores it. Group heads are worked
 * out from the same search and the same time as the rows, so that their numbers agree.
 */
import { useMemo, useState } from 'react'
import type { SessionMeta } from '../../../../shared/session.ts'
import { useActions } from '../../../hooks/useActions.ts'
import { useNow } from '../../../hooks/useNow.ts'
import { useNumerals, useT, useText } from '../../../hooks/useT.ts'
import { MOD_KEY } from '../../../lib/platform.ts'
import { useAppStore } from '../../../store/appStore.ts'
import { showSession } from '../../../store/conversation/showSession.ts'
import { PlusIcon } from '../../icons/index.tsx'
import lanternNight from '../../icons/lanternNight.svg'
import { Button } from '../../ui/Button.tsx'
import { EmptyState } from '../../ui/EmptyState.tsx'
import { Kbd, SectionTitle } from '../../ui/marks.tsx'
import { ItemList } from '../kit/ItemList.tsx'
import { PanelHeader } from '../kit/PanelHeader.tsx'
import { SearchField } from '../kit/SearchField.tsx'
import { renameRecord, type SessionAction } from './actions.ts'
import { SESSION_GROUPS, type SessionGroup, sessionGroupOf, sessionStateOf } from './groups.ts'
import { RunJournals } from './journals/RunJournals.tsx'
import { SessionRow } from './SessionRow.tsx'
import { SessionTimelineStrip } from './SessionTimelineStrip.tsx'
import { EYEBROW, GONE, UNREADABLE } from './texts.ts'
import { useSessions } from './useSessions.ts'

const ROW_HEIGHT = 56

/** Every conversation, with what can be done with it, and the journals of the last runs. */
export function SessionsPanel() {
  const t = useT()
  const text = useText()
  const newSession = useAppStore((s) => s.newSession)
  const open = useAppStore((s) => s.session?.id)
  const running = useAppStore((s) => s.runStartedAt !== null)
  const [search, setSearch] = useState('')
  const sessions = useSessions()
  // The data is null until a list has been read, so an empty array here doesn't prove that there
  // are no conversations. The welcome for an empty list therefore also asks for data and for no
  // error; otherwise the list is drawn and can tell of loading or failure.
  const all = sessions.data ?? []
  // Only the open conversation can be running or idle. Every other one is judged by its count of
  // messages.
  const stateOf = (session: SessionMeta) => sessionStateOf(session, open, running)
  return (
    <div className="page is-embedded">
      <PanelHeader
        eyebrow={text(EYEBROW)}
        title={t('sess.title')}
        description={t('sess.desc')}
        actions={
          <Button variant="primary" onClick={() => void newSession()}>
            <PlusIcon size={14} />
            {t('sess.new')}
          </Button>
        }
      />
      {all.length === 0 && sessions.data && !sessions.error ? (
        <NoSessions />
      ) : (
        <>
          {all.length > 0 && <SessionTimelineStrip sessions={all} stateOf={stateOf} />}
          <section className="session-list" aria-label={t('sess.title')}>
            <SearchField value={search} onChange={setSearch} label={t('sess.search')} />
            <SessionList sessions={sessions} search={search.trim().toLowerCase()} stateOf={stateOf} />
          </section>
        </>
      )}
      <RunJournals sessions={all} />
    </div>
  )
}

function NoSessions() {
  const t = useT()
  const newSession = useAppStore((s) => s.newSession)
  return (
    <EmptyState
      icon={<img src={lanternNight} width={160} height={110} alt="" />}
      title={t('sess.none')}
      sub={t('sess.noneHint')}
      hint={
        <>
          <Kbd>{MOD_KEY}+K</Kbd> · <Kbd>{MOD_KEY}+N</Kbd>
        </>
      }
    >
      <Button onClick={() => void newSession()}>{t('sess.new')}</Button>
    </EmptyState>
  )
}

interface SessionListProps {
  sessions: ReturnType<typeof useSessions>
  /** In small letters. */
  search: string
  stateOf: (session: SessionMeta) => ReturnType<typeof sessionStateOf>
}

function SessionList({ sessions, search, stateOf }: SessionListProps) {
  const t = useT()
  const text = useText()
  // One time serves the rows and the group heads, so a row can't say one thing and the head above
  // it another when midnight passes.
  const now = useNow(60_000)
  const { run } = useActions()
  const [renaming, setRenaming] = useState<string | null>(null)
  // The search comes in lower case already, so only the title is lowered here. An empty search is
  // part of every title and keeps all rows.
  const keeps = ({ title }: SessionMeta) => title.toLowerCase().includes(search)
  const headOf = useGroupHeads(sessions.data, search, now)

  // The label goes to `run` along with the work, and also tells below which action it was.
  const act = (session: SessionMeta, { label, run: work }: SessionAction) =>
    run(label, async () => {
      // The rename action calls `setRenaming` through this object and says nothing. Others give
      // back a text to show, or throw, and then neither the notice nor the reload is reached.
      const said = await work(session, { text, rename: setRenaming })
      if (said) useAppStore.getState().notify(text(said))
      // The store forgets a conversation at once; the list of the older ones has to be read again.
      if (label === 'ws.delete') sessions.reload()
    })

  // Gets the title from the field, or none when the user gave up. The field is closed first in
  // either case, so it doesn't wait for the storing.
  function rename({ id, title: before }: SessionMeta, title?: string) {
    setRenaming(null)
    // An empty or unchanged title is dropped here, so it causes no write and no new time of
    // change.
    if (!title || title === before) return
    void run('rename', async () => {
      // `renameRecord` answers false when the record is gone. Throwing makes that a failure of the
      // work given to `run`, where a plain return would pass for success.
      if (!(await renameRecord(id, title))) throw new Error(text(GONE))
    })
  }

  return (
    <div className="panel session-scroll">
      <ItemList
        of={{ ...sessions, error: sessions.error && `${text(UNREADABLE)}: ${sessions.error}` }}
        keeps={keeps}
        empty={t('sess.none')}
        noMatch={t('ws.noResults')}
        rows={{ idOf: ({ id }) => id, height: ROW_HEIGHT, headOf }}
      >
        {(session, isActive) => (
          <SessionRow
            session={session}
            state={stateOf(session)}
            now={now}
            isActive={isActive}
            isRenaming={renaming === session.id}
            onOpen={() => void showSession(session.id)}
            onAction={(action) => void act(session, action)}
            onRenamed={(title) => rename(session, title)}
          />
        )}
      </ItemList>
    </div>
  )
}

/** Draws the head of a group above its first conversation, with how many the search has left in it. */
function useGroupHeads(sessions: readonly SessionMeta[] | null, search: string, now: number) {
  const t = useT()
  const digits = useNumerals()
  // Counted once for a given list, search and time, and not again for every head that is drawn.
  const counts = useMemo(() => {
    const found: Partial<Record<SessionGroup, number>> = {}
    for (const { title, updatedAt } of sessions ?? []) {
      // This has to stay the same test as `keeps` in SessionList, or the number in a head would
      // differ from the rows under it.
      if (!title.toLowerCase().includes(search)) continue
      const group = sessionGroupOf(updatedAt, now)
      found[group] = (found[group] ?? 0) + 1
    }
    return found
  }, [sessions, search, now])
  return (session: SessionMeta, before: SessionMeta | undefined) => {
    const group = sessionGroupOf(session.updatedAt, now)
    // The first row has none before it and always gets a head. For rows of today, today and
    // yesterday, the first and the third get one. This relies on the list being sorted by time;
    // mixed rows would repeat their heads.
    if (before && sessionGroupOf(before.updatedAt, now) === group) return null
    const head = SESSION_GROUPS.find((one) => one.group === group)
    return (
      head && (
        <SectionTitle no={head.no} title={t(head.title)}>
          <span className="session-count">({digits(counts[group] ?? 0)})</span>
        </SectionTitle>
      )
    )
  }
}
