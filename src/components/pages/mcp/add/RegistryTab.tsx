/*
 * Searches the registry through the bridge, gathers its pages, and adds a chosen result once the
 * user has confirmed it. The typed text and the search behind the results are separate states, so
 * further pages follow the search that was sent and not what has been typed since. Errors of
 * searching and of adding share one field of the found results and appear in the same alert.
 */
import { Search } from 'lucide-react'
import { type FormEvent, useState } from 'react'
import type { McpRegistryPage, McpRegistryResult } from '../../../../../shared/mcp.ts'
import { useT, useText } from '../../../../hooks/useT.ts'
import { formFromRegistryEntry } from '../../../../lib/mcp/form.ts'
import { useAppStore } from '../../../../store/appStore.ts'
import { bridgeCallOr } from '../../../../store/bridge.ts'
import { Button } from '../../../ui/Button.tsx'
import { EmptyState } from '../../../ui/EmptyState.tsx'
import { Spinner } from '../../../ui/Spinner.tsx'
import { SearchField } from '../../kit/SearchField.tsx'
import type { Adding } from './adding.ts'
import { RegistryResultCard } from './RegistryResultCard.tsx'
import { UNAVAILABLE } from './texts.ts'

/**
 * Leaves out 'ok', because the presence of an error is what the drawing goes by.
 */
interface Found extends Omit<McpRegistryPage, 'ok'> {
  /** What was asked, which the next page belongs to. */
  query: string
}

/** Any server of the public registry. */
export function RegistryTab({ onForm, onAdded }: Adding) {
  const t = useT()
  const text = useText()
  const notify = useAppStore((s) => s.notify)
  const [query, setQuery] = useState('')
  const [found, setFound] = useState<Found | null>(null)
  const [isSearching, setSearching] = useState(false)
  /** The result that awaits a yes, and the one that is being added. */
  const [asked, setAsked] = useState<string | null>(null)
  const [adding, setAdding] = useState<string | null>(null)

  // Without a cursor the results start anew; with one they are added to those already shown.
  async function search(wanted: string, cursor?: string) {
    setSearching(true)
    // Takes down the old error at once but keeps the results, so the list doesn't vanish while the
    // next page is awaited.
    setFound((last) => last && withoutError(last))
    const page = await bridgeCallOr(
      'mcpRegistrySearch',
      { results: [], error: text(UNAVAILABLE.search) },
      wanted,
      cursor,
    )
    // The kept cursor comes before the page, so a cursor in the page wins. If the call for 'n'
    // fails without one, 'n' remains and the button can try again. Results with the same id are
    // merged: a1, b, a2 become b, a1, which is the first entry of a at the place of its last one.
    setFound((last) => ({
      // A page that did not come can be asked for again.
      ...(page.error && cursor && { nextCursor: cursor }),
      ...page,
      query: wanted,
      results: oncePerId([...((cursor && last?.results) || []), ...(page.results ?? [])]),
    }))
    setSearching(false)
  }

  // Closes the question before the call, so the card goes back to its usual footer and shows the
  // spinner there.
  async function add(result: McpRegistryResult) {
    setAsked(null)
    setAdding(result.id)
    const reply = await bridgeCallOr('mcpRegistryAdd', { ok: false as const, error: '' }, result)
    setAdding(null)
    // An accepted reply without a config counts as a failure too, since its name is needed for the
    // notice.
    if (!reply.ok || !reply.config) {
      const error = reply.ok ? t('mcp.registry.noConfig') : reply.error || t('mcp.registry.addFailed')
      return setFound((last) => last && { ...withoutError(last), error })
    }
    // The server was added across the bridge, so the store has to load the settings before the
    // page turns to the list of servers.
    await useAppStore.getState().reloadSettings()
    onAdded()
    notify(t('mcp.registry.added', null, { name: reply.config.name }))
  }

  // Keeps the browser from submitting the form itself, and ignores a submission while a search
  // runs. The text is trimmed here, so ' git ' is sent as 'git'.
  function submit(event: FormEvent) {
    event.preventDefault()
    if (!isSearching) void search(query.trim())
  }

  const results = found?.results ?? []
  return (
    <div className="mcp-tab">
      <form className="mcp-search" onSubmit={submit}>
        <SearchField label={t('mcp.registry.placeholder')} value={query} onChange={setQuery} />
        <Button type="submit" variant="primary" disabled={isSearching}>
          {isSearching ? <Spinner /> : <Search size={13} aria-hidden />}
          {t('mcp.registry.search')}
        </Button>
      </form>
      <p className="hint">{t('mcp.registry.hint')}</p>
      {found?.error && (
        <p role="alert" dir="auto" className={found.offline ? 'mcp-todo' : 'field-error'}>
          {found.error}
        </p>
      )}
      {found && !found.error && !isSearching && results.length === 0 && (
        <EmptyState sub={t('mcp.registry.empty')} />
      )}
      <ul className="panels">
        {results.map((result) => (
          <RegistryResultCard
            key={result.id}
            result={result}
            isAsked={asked === result.id}
            isAdding={adding === result.id}
            onAsk={setAsked}
            onAdd={() => void add(result)}
            onCustomize={() => onForm(formFromRegistryEntry(result))}
          />
        ))}
      </ul>
      {found?.nextCursor && !isSearching && (
        <Button variant="ghost" onClick={() => void search(found.query, found.nextCursor)}>
          {t('mcp.registry.more')}
        </Button>
      )}
    </div>
  )
}

/**
 * Removes both fields together, because offline decides how the alert looks. Left behind, it would
 * give a later failure of adding the look of a lost connection.
 */
const withoutError = ({ error: _error, offline: _offline, ...others }: Found): Found => others

/** The registry lists a server again with each of its versions. */
const oncePerId = (results: McpRegistryResult[]): McpRegistryResult[] =>
  [...new Map(results.toReversed().map((result) => [result.id, result])).values()].toReversed()
