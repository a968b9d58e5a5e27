/*
 * Turns typing into a search of file contents and lists the hits by file. The query is local
 * state; after a pause it goes to the store's runSearch, and the results and the searching flag
 * come back through the store, where Hits reads them. During the pause the list can therefore
 * still show the hits of the query before. A click on a hit opens its file.
 */
import { SearchX } from 'lucide-react'
import { useEffect, useMemo, useRef, useState } from 'react'
import { useNumerals, useT } from '../../hooks/useT.ts'
import { leafName } from '../../lib/paths.ts'
import { groupHitsByPath } from '../../lib/searchHits.ts'
import { useAppStore } from '../../store/appStore.ts'
import { FileIcon } from '../icons/FileIcon.tsx'
import { SearchField } from '../pages/kit/SearchField.tsx'
import { EmptyState } from '../ui/EmptyState.tsx'
import { Highlight } from '../ui/Highlight.tsx'
import { Spinner } from '../ui/Spinner.tsx'

/**
 * Counts from the last key: with keys 100 ms apart, each clears the timer before it, and one
 * search starts 300 ms after the final one.
 */
const PAUSE_MS = 300
/** The search gives no more than that. */
const MOST = 500

/** Looks for a text in all files. */
export function ContentSearch() {
  const t = useT()
  const workspace = useAppStore((s) => s.workspace)
  const runSearch = useAppStore((s) => s.runSearch)
  const [query, setQuery] = useState('')
  // biome-ignore lint/correctness/useExhaustiveDependencies: another folder has other hits
  useEffect(() => {
    // An emptied field goes out with no pause. The same happens on mount, where the query is still
    // empty.
    const timer = setTimeout(() => void runSearch(query), query ? PAUSE_MS : 0)
    // Cancels a search that is still waiting, on the next change or on unmount; one that has
    // already begun is not stopped here.
    return () => clearTimeout(timer)
  }, [query, workspace, runSearch])
  return (
    <section className="ws-search">
      <SearchField value={query} onChange={setQuery} label={t('ws.searchContents')} />
      {query.trim() && workspace && <Hits query={query.trim()} />}
    </section>
  )
}

function Hits({ query }: { query: string }) {
  const t = useT()
  const digits = useNumerals()
  const results = useAppStore((s) => s.searchResults)
  const searching = useAppStore((s) => s.searching)
  const openFile = useAppStore((s) => s.openFile)
  // Null becomes an empty list because hooks must run in the same order on each render, ahead of
  // the early returns below.
  const groups = useMemo(() => groupHitsByPath(results ?? []), [results])
  const list = useRef<HTMLDivElement>(null)
  // The field is the last thing on the page: what it finds comes up from below the edge.
  // biome-ignore lint/correctness/useExhaustiveDependencies: for each answer
  useEffect(() => void list.current?.scrollIntoView({ block: 'nearest' }), [results])
  // No results yet is treated like a running search, so the pause before a first search shows the
  // spinner and not "no results".
  if (!results || searching) {
    return (
      <p className="ws-searching" role="status">
        <Spinner /> {t('misc.loading')}
      </p>
    )
  }
  if (results.length === 0)
    return <EmptyState icon={<SearchX size={24} aria-hidden />} title={t('ws.noResults')} />
  // The note at the end appears from 500 hits on. Exactly 500 shows it too, since a full list
  // can't be told from a cut one.
  return (
    <div ref={list} className="aurora-panel ws-hits">
      {groups.map(({ path, hits }) => (
        <section key={path}>
          <h3 title={path}>
            <FileIcon name={leafName(path)} />
            <bdi>{leafName(path)}</bdi>
            <span className="chip">{digits(hits.length)}</span>
          </h3>
          {hits.map(({ line, text }) => (
            <button
              key={line}
              type="button"
              className="ws-hit"
              title={`${path}:${line}`}
              dir="ltr"
              onClick={() => void openFile(path)}
            >
              <span>{line}</span>
              <code>
                <Highlight text={text} query={query} />
              </code>
            </button>
          ))}
        </section>
      ))}
      {results.length >= MOST && (
        <p className="ws-capped">{t('search.capped').replace('{n}', digits(MOST))}</p>
      )}
    </div>
  )
}
