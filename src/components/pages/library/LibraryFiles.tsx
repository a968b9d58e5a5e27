/*
 * Lays out the library's files: a header with a count and actions, a shelf of totals, the filters
 * and the cards. The list comes from `useLibrary`, while `wanted` belongs to the parent, so the
 * filter controls hand back a new value instead of changing state here. A card removes its own
 * file and then has the list reloaded; clearing everything is done here and ends in a reload too.
 */
import { RefreshCw, Trash2 } from 'lucide-react'
import type { LibraryItem } from '../../../../shared/learned/library.ts'
import { useNumerals, useT, useText } from '../../../hooks/useT.ts'
import { confirmed } from '../../../lib/confirm.ts'
import { errorTextOf } from '../../../lib/errors.ts'
import { twoDigits } from '../../../lib/format/twoDigits.ts'
import { useAppStore } from '../../../store/appStore.ts'
import { ask } from '../../../store/bridge.ts'
import { Button, IconButton } from '../../ui/Button.tsx'
import { EmptyState } from '../../ui/EmptyState.tsx'
import { SegmentedControl } from '../../ui/SegmentedControl.tsx'
import { ItemList } from '../kit/ItemList.tsx'
import { LazyAnimation } from '../kit/LazyAnimation.tsx'
import { PanelHeader } from '../kit/PanelHeader.tsx'
import { SearchField } from '../kit/SearchField.tsx'
import { expectAccepted } from './errors.ts'
import { GREETING_ANIMATION } from './greeting.ts'
import { EVERYTHING, isWanted, KIND_NAMES, LIBRARY_KINDS, type Wanted } from './kinds.ts'
import { LibraryCard } from './LibraryCard.tsx'
import { LibraryShelf } from './LibraryShelf.tsx'
import { DESCRIPTION, EVERY_KIND } from './texts.ts'
import { useLibrary } from './useLibrary.ts'

/**
 * Kept outside the component, so that `ItemList` gets the same object on each render.
 */
const CARDS = { idOf: ({ id }: LibraryItem) => id, height: 136, cardWidth: 260 }

interface LibraryFilesProps {
  /**
   * Held by the parent, so the filter outlasts this component, which is unmounted while the wiki
   * tab is shown.
   */
  wanted: Wanted
  onWant: (wanted: Wanted) => void
}

/** Every file that the agent has made or fetched. Whatever is removed here stays on the disk. */
export function LibraryFiles({ wanted, onWant }: LibraryFilesProps) {
  const t = useT()
  const text = useText()
  const digits = useNumerals()
  const { notify } = useAppStore.getState()
  const list = useLibrary()
  // A list not yet read counts as empty here, which hides the filters and disables clearing. Where
  // the difference matters, `list.data` itself is asked.
  const items = list.data ?? []
  // Used for both the count in the header and the list below, so the two agree.
  const keeps = (item: LibraryItem) => isWanted(item, wanted)

  async function clear() {
    if (!confirmed(t('lib.clearAll.confirm'))) return
    try {
      // A refusal is turned into an exception, so the notice of success appears only when the
      // change was not refused.
      expectAccepted(await ask('libraryClear'))
      notify(t('lib.clearAll.done'))
    } catch (error) {
      notify(errorTextOf(error))
    }
    // Stands after the `catch` so that it runs on success and failure alike; only a declined
    // question leaves before it.
    list.reload()
  }

  // Until there is data, the count is two dots and the shelf stands with zeros. The shelf goes
  // away only when the read has failed with no data to fall back on. The greeting needs an empty
  // list and no error; with an error, `ItemList` is used instead, so that the error can be seen.
  return (
    <div className="page is-embedded">
      <PanelHeader
        eyebrow="05 / LIBRARY"
        title={t('lib.title')}
        description={text(DESCRIPTION)}
        actions={
          <>
            <span className="hint library-count">
              {list.data ? digits(twoDigits(items.filter(keeps).length)) : '••'}
            </span>
            <IconButton
              aria-label={t('lib.clearAll')}
              title={t('lib.clearAll')}
              disabled={items.length === 0}
              onClick={() => void clear()}
            >
              <Trash2 size={15} aria-hidden />
            </IconButton>
            <IconButton aria-label={t('lib.refresh')} title={t('lib.refresh')} onClick={list.reload}>
              <RefreshCw size={15} aria-hidden />
            </IconButton>
          </>
        }
      />
      {(list.data || list.error === null) && <LibraryShelf items={items} shown={wanted.kind} />}
      {items.length > 0 && (
        <div className="library-tools">
          <SegmentedControl
            ariaLabel={t('lib.filter')}
            value={wanted.kind}
            options={[
              { value: 'all' as const, label: text(EVERY_KIND) },
              ...KIND_NAMES.map((value) => ({ value, label: text(LIBRARY_KINDS[value].label) })),
            ]}
            onChange={(kind) => onWant({ ...wanted, kind })}
          />
          <SearchField
            label={t('lib.search')}
            value={wanted.query}
            onChange={(query) => onWant({ ...wanted, query })}
          />
        </div>
      )}
      {list.data?.length === 0 && list.error === null ? (
        <Greeting onRefresh={list.reload} />
      ) : (
        <ItemList
          of={list}
          keeps={keeps}
          rows={CARDS}
          empty={t('lib.empty')}
          noMatch={<NoMatch onClear={() => onWant(EVERYTHING)} />}
        >
          {(item, isActive) => <LibraryCard item={item} isActive={isActive} onRemoved={list.reload} />}
        </ItemList>
      )}
    </div>
  )
}

function Greeting({ onRefresh }: { onRefresh: () => void }) {
  const t = useT()
  return (
    <EmptyState
      icon={<LazyAnimation data={GREETING_ANIMATION} size={92} ariaLabel="greeting" />}
      sub={t('lib.empty')}
    >
      <Button onClick={onRefresh}>
        <RefreshCw size={13} aria-hidden />
        {t('lib.refresh')}
      </Button>
    </EmptyState>
  )
}

/**
 * Its button replaces the whole of `wanted`, kind and query together, whereas clearing the search
 * field changes the query alone.
 */
function NoMatch({ onClear }: { onClear: () => void }) {
  const t = useT()
  return (
    <span className="library-no-match">
      {t('lib.noMatch')}
      <Button onClick={onClear}>{t('lib.filter.clear')}</Button>
    </span>
  )
}
