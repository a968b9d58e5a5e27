/*
 * Compares two texts and draws what differs as hunks, in one column or side by side. The
 * comparison is kept in a memo, so another layout only hands the same rows to another component.
 * The button at the foot changes the limit of rows, and that does compare again.
 */
import { ChevronRight, Columns2, Rows2 } from 'lucide-react'
import { useMemo, useState } from 'react'
import { useT } from '../../../i18n/hooks.ts'
import { buildDiffHunks } from '../../../lib/diff/hunks.ts'
import type { DiffTexts } from '../../../lib/diff/toolTexts.ts'
import { leafName } from '../../../lib/paths.ts'
import { Button, IconButton } from '../../ui/Button.tsx'
import { SplitRows } from './SplitRows.tsx'
import { UnifiedRows } from './UnifiedRows.tsx'

/**
 * Each text is cut to this many characters before it is compared, which bounds the work for a very
 * large file.
 */
const MAX_LENGTH = 200_000
/**
 * A new view starts with the first of these. The state holds the entry itself, so the chosen tab
 * is found by comparing objects.
 */
const LAYOUTS = [
  { id: 'unified', Icon: Rows2, tip: 'diff.unified', Rows: UnifiedRows },
  { id: 'split', Icon: Columns2, tip: 'diff.split', Rows: SplitRows },
] as const

/** What a call changes, in the drawer of its card. */
export function DiffView({ path, oldText, newText }: DiffTexts & { path: string }) {
  const t = useT()
  const [layout, setLayout] = useState<(typeof LAYOUTS)[number]>(LAYOUTS[0])
  // Once this is set the button stays, even if 4000 rows hold everything and nothing is truncated.
  // Otherwise there would be no way back to 120.
  const [showsAll, setShowsAll] = useState(false)
  const { hunks, add, del, truncated } = useMemo(
    () =>
      buildDiffHunks(oldText.slice(0, MAX_LENGTH), newText.slice(0, MAX_LENGTH), {
        context: 2,
        maxRows: showsAll ? 4000 : 120,
      }),
    [oldText, newText, showsAll],
  )
  // This has to stand behind the hooks, which React needs in the same number and order on every
  // render.
  if (hunks.length === 0) return null
  // An old text of nothing but white space counts as a new file. Otherwise the name of the file is
  // shown, or a general word if the path gives none.
  const label = oldText.trim() ? leafName(path) || t('diff.change') : t('diff.created')
  const { Rows } = layout
  return (
    <section className="diff-view" dir="ltr">
      <header className="diff-head">
        <span className="diff-label" dir="auto" title={path}>
          {label}
        </span>
        <span className="diff-counts" title={`+${add} −${del}`}>
          <ins>+{add}</ins> <del>−{del}</del>
        </span>
        <span className="diff-layouts" role="tablist" aria-label={t('diff.view')}>
          {LAYOUTS.map((one) => (
            <IconButton
              key={one.id}
              role="tab"
              aria-selected={one === layout}
              aria-label={t(one.tip)}
              title={t(one.tip)}
              onClick={() => setLayout(one)}
            >
              <one.Icon size={13} aria-hidden />
            </IconButton>
          ))}
        </span>
      </header>
      {layout.id === 'split' && (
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
