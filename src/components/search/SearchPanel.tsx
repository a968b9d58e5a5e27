/*
 * Searches the workspace's files and leads the keyboard from the query to the hits. What is typed
 * and what was asked are separate states: search copies the trimmed fields into asked, which
 * starts the load; the answer is grouped by file and flattened again into the list that active
 * points into. Matching case only filters the answer already here. Arrow keys and rows move the
 * same index, and Enter opens the marked hit or, once the fields have changed, searches again.
 */
import './texts.ts'
import { CaseSensitive, FolderOpen, Search, SearchX } from 'lucide-react'
import { type KeyboardEvent, useMemo, useRef, useState } from 'react'
import { useLoad } from '../../hooks/useLoad.ts'
import { useNumerals, useT } from '../../hooks/useT.ts'
import { useKeyLayer } from '../../lib/keyLayers.ts'
import { groupHitsByPath } from '../../lib/searchHits.ts'
import { isTyping } from '../../lib/typing.ts'
import { useWindowEvent } from '../../lib/windowEvents.ts'
import { useAppStore } from '../../store/appStore.ts'
import { bridgeCallOr } from '../../store/bridge.ts'
import { SearchField } from '../pages/kit/SearchField.tsx'
import { Button, IconButton } from '../ui/Button.tsx'
import { EmptyState } from '../ui/EmptyState.tsx'
import { Kbd } from '../ui/marks.tsx'
import { Spinner } from '../ui/Spinner.tsx'
import { HitGroup } from './HitGroup.tsx'

/** More than these the main half does not look for. */
const MOST_HITS = 500

/** Another folder begins anew. */
export function SearchPanel() {
  // Serves as the key below: another folder makes React mount a new search, so no query, answer or
  // mark of the old one is left.
  const workspace = useAppStore((s) => s.workspace)
  return <WorkspaceSearch key={workspace} workspace={workspace} />
}

/**
 * The fields as they were when search ran. Each search makes a new object, so asking the same
 * words again still changes the dependency and loads anew.
 */
interface Question {
  query: string
  filter: string
}

/** Searches the contents of all files. The keys lead from the query through what was found. */
function WorkspaceSearch({ workspace }: { workspace: string }) {
  const t = useT()
  const digits = useNumerals()
  const { openFile, openFolderDialog, openView } = useAppStore.getState()
  const page = useRef<HTMLElement>(null)
  const field = useRef<HTMLInputElement>(null)
  const [query, setQuery] = useState('')
  const [filter, setFilter] = useState('')
  const [isExact, setExact] = useState(false)
  // Null before the first search, after clearing, and after a search with a blank query.
  const [asked, setAsked] = useState<Question | null>(null)
  // An index into hits, the flat list in the order on show. It may point past the end after the
  // list has become shorter.
  const [active, setActive] = useState(0)

  // Depends on asked alone, so typing loads nothing. An empty filter is left out of the call, not
  // sent as an empty string. A refused call gives the empty list and so looks like a search
  // without hits.
  const found = useLoad(
    async () =>
      asked &&
      bridgeCallOr('searchFiles', [], workspace, asked.query, ...(asked.filter ? [asked.filter] : [])),
    [asked],
  )
  // The load also runs while nothing is asked, and then gives null; that must not show as a
  // search.
  const isSearching = asked !== null && found.loading
  const groups = useMemo(() => {
    const all = (asked && found.data) ?? []
    return groupHitsByPath(isExact ? all.filter(({ text }) => text.includes(asked?.query ?? '')) : all)
  }, [asked, found.data, isExact])
  // The order in which they are shown, which is not always that in which they came.
  const hits = groups.flatMap((group) => group.hits)
  // Held inside the list: with active at 4 and two hits it is hits[1]. Without hits the index is
  // -1 and this is undefined.
  const marked = hits[Math.min(active, hits.length - 1)]
  // True only while both fields still say what was asked, blanks at the ends aside. Enter relies
  // on it to choose between opening and searching.
  const isAnswered =
    !isSearching && asked !== null && asked.query === query.trim() && asked.filter === filter.trim()

  // The mark goes back to the first hit. A blank query or a missing workspace sets asked to null,
  // so nothing is sent.
  function search(): void {
    const question = { query: query.trim(), filter: filter.trim() }
    setActive(0)
    setAsked(question.query && workspace ? question : null)
  }

  // Leaves the filter as it is. Dropping asked empties the list, and the focus returns to the
  // query for the next one.
  function clear(): void {
    setQuery('')
    setAsked(null)
    setActive(0)
    field.current?.focus()
  }

  function onKeyDown(event: KeyboardEvent): void {
    // While an input method composes a character, Enter and the arrows belong to it.
    if (event.nativeEvent.isComposing) return
    // A button does what it says.
    if (event.key === 'Enter' && event.target instanceof HTMLButtonElement) return
    // Made anew for each key, with the index and hits of the current render. Without hits
    // ArrowDown gets min(1, -1) = -1 and lifts it to 0.
    const act = {
      ArrowDown: () => setActive(Math.max(0, Math.min(active + 1, hits.length - 1))),
      ArrowUp: () => setActive(Math.max(active - 1, 0)),
      Enter: () => (isAnswered && marked ? void openFile(marked.path) : search()),
    }[event.key]
    // Other keys keep their default, so that letters still reach the fields.
    if (!act) return
    event.preventDefault()
    act()
  }

  // Asked for once more, from elsewhere in the window.
  useWindowEvent('varova:open-search', () => field.current?.select())
  // Escape works in two steps: as long as there is a query or an answer it clears, and with
  // neither it leads to the workspace.
  useKeyLayer(true, ({ key, target }) => {
    if (key !== 'Escape') return undefined
    // In the conversation and the terminal it means something else.
    const isElsewhere = target instanceof Element && !page.current?.contains(target) && isTyping(target)
    // Only a typing place outside this page is left alone; with the focus on some other element
    // outside, Escape still counts for the search.
    if (isElsewhere) return undefined
    if (query || asked) clear()
    else openView('workspace')
    return 'take'
  })

  return (
    <section ref={page} className="search-page" aria-label={t('search.title')} onKeyDown={onKeyDown}>
      <search className="search-bar" aria-label={t('search.title')} aria-busy={isSearching}>
        <div className="search-query">
          <SearchField
            ref={field}
            autoFocus
            value={query}
            label={t('search.placeholder')}
            onChange={setQuery}
            onClear={clear}
          />
          <IconButton
            active={isExact}
            aria-pressed={isExact}
            aria-label={t('search.caseSensitive')}
            title={t('search.caseSensitive')}
            onClick={() => setExact(!isExact)}
          >
            <CaseSensitive size={16} aria-hidden />
          </IconButton>
        </div>
        <SearchField
          className="search-filter"
          value={filter}
          label={t('search.filter')}
          onChange={setFilter}
        />
        <Button variant="primary" onClick={search}>
          {isSearching ? <Spinner size={13} /> : <Search size={13} aria-hidden />}
          {t('search.run')}
        </Button>
        {asked && !isSearching && (
          <span className="search-count" role="status">
            {t('search.results', null, { n: digits(hits.length), f: digits(groups.length) })}
          </span>
        )}
      </search>
      <div className="search-body">{body()}</div>
      <footer className="search-foot">
        <Kbd>↑↓</Kbd>
        <Kbd>↵</Kbd>
        <Kbd>esc</Kbd>
        <span>{t('search.hint')}</span>
      </footer>
    </section>
  )

  // The order of the checks matters: during a search the list may be empty, so waiting has to come
  // before "nothing found", and "not asked yet" before it too.
  function body() {
    if (!workspace)
      return (
        <EmptyState
          icon={<FolderOpen size={24} aria-hidden />}
          title={t('search.noWorkspace')}
          sub={t('misc.notify.noWorkspace')}
        >
          <Button onClick={() => void openFolderDialog()}>{t('ws.open')}</Button>
        </EmptyState>
      )
    if (isSearching) return <Waiting />
    if (!asked) return <EmptyState icon={<Search size={22} aria-hidden />} sub={t('search.hint')} />
    if (hits.length === 0)
      return (
        <EmptyState
          icon={<SearchX size={22} aria-hidden />}
          title={t('search.empty')}
          sub={t('search.hint')}
        />
      )
    // The mark goes only to the group that holds it. A row gives back its hit, and indexOf finds
    // its place in the flat list, which works because the groups hold the same objects.
    return (
      <>
        {groups.map((group) => (
          <HitGroup
            key={group.path}
            group={group}
            root={workspace}
            query={query.trim()}
            isExact={isExact}
            marked={marked && group.hits.includes(marked) ? marked : undefined}
            onMark={(hit) => setActive(hits.indexOf(hit))}
          />
        ))}
        {hits.length >= MOST_HITS && (
          <p className="search-capped">{t('search.capped', null, { n: digits(hits.length) })}</p>
        )}
      </>
    )
  }
}

function Waiting() {
  const t = useT()
  // The widths are also the keys of the bars, so they have to differ from one another.
  return (
    <div className="search-waiting" role="status" aria-label={t('misc.loading')}>
      {[62, 84, 48, 76, 55].map((width) => (
        <span key={width} style={{ inlineSize: `${width}%` }} />
      ))}
    </div>
  )
}
