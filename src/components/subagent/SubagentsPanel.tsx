/*
 * Lists the subagents of the store with counts, a map and a filter. The rows are loaded on mount
 * and again on refresh, while the filter and the unfolded card are local state. The map and the
 * list follow the filter, but the counts take all rows, so the totals stay put when the filter
 * changes. A failed load with no rows hides counts and map, so that an error isn't presented as a
 * team of zero.
 */
import './texts.ts'
import { Check, Layers, Network, RefreshCw, Trash2, TriangleAlert } from 'lucide-react'
import { useEffect, useState } from 'react'
import type { SubagentRecord } from '../../../shared/run/subagents.ts'
import { useNumerals, useT, useText } from '../../hooks/useT.ts'
import { useAppStore } from '../../store/appStore.ts'
import { ItemList } from '../pages/kit/ItemList.tsx'
import { PanelHeader } from '../pages/kit/PanelHeader.tsx'
import { IconButton } from '../ui/Button.tsx'
import { MetricTile } from '../ui/MetricTile.tsx'
import { SegmentedControl } from '../ui/SegmentedControl.tsx'
import { SubagentCard } from './SubagentCard.tsx'
import { SubagentOrbit } from './SubagentOrbit.tsx'
import { NO_MATCH, NOT_CLEARED } from './texts.ts'
import { hasFailed } from './timeline.ts'

/**
 * The keys are also the options of the control, in this order, and the endings of their
 * translation keys, so a new filter needs a text too. The error filter takes in aborted subagents
 * as well.
 */
const FILTERS = {
  all: () => true,
  running: ({ status }: SubagentRecord) => status === 'running',
  done: ({ status }: SubagentRecord) => status === 'done',
  error: ({ status }: SubagentRecord) => hasFailed(status),
}
type Filter = keyof typeof FILTERS

/** Every specialist that the agent has sent: who is at work, who has failed, and the way to try again. */
export function SubagentsPanel() {
  const t = useT()
  const text = useText()
  const digits = useNumerals()
  const rows = useAppStore((s) => s.subagents)
  const loading = useAppStore((s) => s.subagentsLoading)
  const error = useAppStore((s) => s.subagentsError)
  // Read without a subscription, as only the action is needed and not a changing value.
  const { loadSubagents } = useAppStore.getState()
  const [filter, setFilter] = useState<Filter>('all')
  // Holds one id, so unfolding a card folds the one before it.
  const [unfolded, setUnfolded] = useState<string | null>(null)
  useEffect(() => void loadSubagents(), [loadSubagents])

  // Used for the map, the first figure of the hint and the numbers on the cards, which therefore
  // count within the filter: the first failed subagent is number 1 even if it is sixth in the full
  // list. The item list gets all rows and the same predicate, so it can tell an empty ledger from
  // a filter without matches.
  const kept = rows.filter(FILTERS[filter])
  // Rows already held stay known during a reload or after a failed one. With no rows, the list
  // counts as truly empty only when nothing is loading and no error is set; until then it gets
  // null instead of an empty array.
  const isKnown = rows.length > 0 || (!loading && error === null)
  // Then there is nothing to count either.
  const isUnread = rows.length === 0 && error !== null
  return (
    <div className="page">
      <PanelHeader
        eyebrow="06 / SUBAGENTS"
        title={t('sa.title')}
        description={t('sa.desc')}
        actions={<Actions isEmpty={rows.length === 0} />}
      />
      {!isUnread && <Counts rows={rows} />}
      <div className="panels">
        {!isUnread && <SubagentOrbit rows={kept} total={kept.length} />}
        <section className="subagent-list">
          <header>
            <SegmentedControl
              ariaLabel={t('sa.title')}
              value={filter}
              options={(Object.keys(FILTERS) as Filter[]).map((value) => ({
                value,
                label: t(`sa.filter.${value}`),
              }))}
              onChange={setFilter}
            />
            <span className="hint" dir="ltr">
              {digits(kept.length)} / {digits(rows.length)}
            </span>
          </header>
          <ItemList
            of={{ data: isKnown ? rows : null, error, loading, reload: () => void loadSubagents() }}
            keeps={FILTERS[filter]}
            empty={
              <>
                <strong>{t('sa.emptyTitle')}</strong>
                <br />
                {t('sa.emptySub')}
              </>
            }
            noMatch={text(NO_MATCH)}
          >
            {(row) => (
              <SubagentCard
                key={row.id}
                row={row}
                no={kept.indexOf(row) + 1}
                isUnfolded={unfolded === row.id}
                onUnfold={() => setUnfolded(unfolded === row.id ? null : row.id)}
              />
            )}
          </ItemList>
        </section>
      </div>
    </div>
  )
}

function Actions({ isEmpty }: { isEmpty: boolean }) {
  const t = useT()
  const text = useText()
  const { loadSubagents, clearSubagents, notify } = useAppStore.getState()
  // The outcome of clearing decides the notice, so a refusal is reported as such. Clearing is
  // disabled for an empty list.
  const clear = async () => notify((await clearSubagents()) ? t('sa.cleared') : text(NOT_CLEARED))
  return (
    <>
      <IconButton aria-label={t('sa.refresh')} title={t('sa.refresh')} onClick={() => void loadSubagents()}>
        <RefreshCw size={14} aria-hidden />
      </IconButton>
      <IconButton
        aria-label={t('sa.clear')}
        title={t('sa.clear')}
        disabled={isEmpty}
        onClick={() => void clear()}
      >
        <Trash2 size={14} aria-hidden />
      </IconButton>
    </>
  )
}

function Counts({ rows }: { rows: readonly SubagentRecord[] }) {
  const t = useT()
  const digits = useNumerals()
  const running = rows.filter(FILTERS.running).length
  const done = rows.filter(FILTERS.done).length
  // The remainder of the other two, which holds because error and aborted are the only other
  // statuses: 7 rows with 5 running and 0 done leave 2 failed. A new status would be counted here
  // as failed.
  const failed = rows.length - running - done
  return (
    <div className="aurora-panel tiles subagent-counts">
      <MetricTile icon={<Layers size={13} aria-hidden />} label={t('sa.total')} value={digits(rows.length)} />
      <MetricTile icon={<Network size={13} aria-hidden />} label={t('sa.running')} value={digits(running)} />
      <MetricTile
        icon={<Check size={13} aria-hidden />}
        label={t('sa.done')}
        value={digits(done)}
        tone={done > 0 ? 'ok' : undefined}
      />
      <MetricTile
        icon={<TriangleAlert size={13} aria-hidden />}
        label={t('sa.failed')}
        title={t('sa.failedTip')}
        value={digits(failed)}
        tone={failed > 0 ? 'bad' : undefined}
      />
    </div>
  )
}
