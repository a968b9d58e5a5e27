/*
 * Draws the hits of a settings search under the pages that hold them, or an empty state when there
 * are none. The grouping comes from groupHits; the heading and the hits of a group share one set
 * of button props, so a click on either passes the group's id to onSelect, not the hit's own.
 */
import { SearchX } from 'lucide-react'
import { useNumerals, useT, useText } from '../../../hooks/useT.ts'
import { EmptyState } from '../../ui/EmptyState.tsx'
import { prefetchPage } from '../sections.tsx'
import { groupHits, type SettingsSearchEntry } from './search.ts'

interface SearchResultsProps {
  hits: readonly SettingsSearchEntry[]
  query: string
  onSelect: (section: string) => void
}

/** What the search has found, in the place of a page. Each hit leads to the page that holds it. */
export function SearchResults({ hits, query, onSelect }: SearchResultsProps) {
  const t = useT()
  const text = useText()
  const numerals = useNumerals()
  if (hits.length === 0) {
    return (
      <EmptyState
        icon={<SearchX size={22} aria-hidden />}
        title={t('settings.search.empty')}
        sub={t('settings.search.emptyHint')}
      >
        <span className="sr-only">{query}</span>
      </EmptyState>
    )
  }
  return (
    <div className="set-hits">
      {groupHits(hits).map(({ group, hits: own }) => {
        // Renamed with a capital because JSX takes a lower-case tag for an HTML element.
        const { id, icon: Icon } = group
        const name = t(`set.group.${id}`)
        const leads = {
          type: 'button' as const,
          onClick: () => onSelect(id),
          // Fetches the page ahead of the click, on pointing as well as on keyboard focus.
          onPointerEnter: () => prefetchPage(group),
          onFocus: () => prefetchPage(group),
        }
        return (
          <section key={id} aria-label={name}>
            <button className="set-hits-head" {...leads}>
              <Icon size={15} strokeWidth={1.7} aria-hidden />
              {name}
              <span>({numerals(String(own.length))})</span>
            </button>
            {own.map((hit) => (
              <button key={hit.id} {...leads}>
                <span>{text(hit)}</span>
                <small>{name}</small>
              </button>
            ))}
          </section>
        )
      })}
    </div>
  )
}
