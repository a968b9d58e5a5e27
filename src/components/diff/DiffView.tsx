/*
 * Draws a pair of old and new text as a compact diff in one or two columns. Both texts are cut,
 * then compared by `buildDiffHunks` under `useMemo`, and the hunks go to `UnifiedRows` or
 * `SplitRows`. Changing the layout only swaps the row component, while `showsAll` is part of the
 * comparison and builds the hunks again.
 */
import { ChevronRight, Columns2, Rows2 } from 'lucide-react'
import { useMemo, useState } from 'react'
import { useT } from '../../hooks/useT.ts'
import { leafName } from '../../lib/paths.ts'
import { Button } from '../ui/Button.tsx'
import { SegmentedControl } from '../ui/SegmentedControl.tsx'
import { buildDiffHunks } from './hunks.ts'
import { SplitRows } from './SplitRows.tsx'
import type { DiffTexts } from './toolTexts.ts'
import { UnifiedRows } from './UnifiedRows.tsx'

/**
 * Counted in UTF-16 units for each text, to bound the comparison; what lies beyond is neither
 * shown nor counted.
 */
const MAX_LENGTH = 200_000
const LAYOUTS = [
  { id: 'unified', Icon: Rows2, tip: 'diff.unified' },
  { id: 'split', Icon: Columns2, tip: 'diff.split' },
] as const

/** What a call changes, in the drawer of its card. */
export function DiffView({ path, oldText, newText }: DiffTexts & { path: string }) {
  const t = useT()
  const [layout, setLayout] = useState<(typeof LAYOUTS)[number]['id']>('unified')
  const [showsAll, setShowsAll] = useState(false)
  // The row limit is checked before each hunk: at 120, hunks of 70, 60 and 10 rows show the first
  // two, 130 rows, and set `truncated`.
  const { hunks, add, del, truncated } = useMemo(
    () =>
      buildDiffHunks(oldText.slice(0, MAX_LENGTH), newText.slice(0, MAX_LENGTH), {
        context: 2,
        maxRows: showsAll ? 4000 : 120,
      }),
    [oldText, newText, showsAll],
  )
  // Equal texts, or ones that differ only by a final line break, give no hunks. The check stands
  // below the hooks, which must run on each render.
  if (hunks.length === 0) return null
  const label = oldText.trim() ? leafName(path) || t('diff.change') : t('diff.created')
  const Rows = layout === 'split' ? SplitRows : UnifiedRows
  return (
    <section className="frame diff-view" dir="ltr">
      <header className="diff-head">
        <span className="diff-label" dir="auto" title={path}>
          {label}
        </span>
        <span className="diff-counts" title={`+${add} −${del}`}>
          <ins>+{add}</ins> <del>−{del}</del>
        </span>
        <SegmentedControl
          ariaLabel={t('diff.view')}
          value={layout}
          options={LAYOUTS.map(({ id, Icon, tip }) => ({
            value: id,
            label: <Icon size={13} aria-hidden />,
            name: t(tip),
            title: t(tip),
          }))}
          onChange={setLayout}
        />
      </header>
      {layout === 'split' && (
        <div className="diff-sides">
          <span>{t('diff.before')}</span>
          <span>{t('diff.after')}</span>
        </div>
      )}
      {hunks.map(({ header, rows }) => (
        <div key={header} className="diff-hunk">
          <div className="diff-range">{header}</div>
          <Rows rows={rows} />
        </div>
      ))}
      {(truncated || showsAll) && (
        <Button variant="ghost" aria-expanded={showsAll} onClick={() => setShowsAll(!showsAll)}>
          <ChevronRight size={12} aria-hidden className="caret" />
          {t(showsAll ? 'diff.less' : 'diff.more')}
        </Button>
      )}
    </section>
  )
}
