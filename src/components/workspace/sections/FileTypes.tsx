/*
 * Breaks the store's file tree down into kinds and draws them as a bar of coloured segments with a
 * legend under it. The breakdown is worked out again only when the tree is another one. Bar and
 * legend are both drawn from the same list, so their order, colours and labels agree.
 */
import { useMemo } from 'react'
import { useNumerals, useT } from '../../../hooks/useT.ts'
import { useAppStore } from '../../../store/appStore.ts'
import { fileTypeBreakdown } from '../fileTypes.ts'
import { Panel, type SectionHead } from './Panel.tsx'

/** What is too little to be seen is drawn this wide, in percent. */
const LEAST = 3

/** What the project is made of. */
export function FileTypes(head: SectionHead) {
  const t = useT()
  const digits = useNumerals()
  const tree = useAppStore((s) => s.fileTree)
  const kinds = useMemo(() => fileTypeBreakdown(tree), [tree])
  const all = kinds.reduce((sum, { count }) => sum + count, 0)
  // An empty `ext` has no name of its own and gets a translated label instead.
  const named = kinds.map(({ ext, count, tone }) => ({
    label: ext || t('wscc.other'),
    count,
    color: `var(${tone})`,
    key: `${ext}${tone}`,
  }))
  // Leaves before the shares are worked out, which divide by this sum. A kind with 1 of 200 files
  // has a share of 0.5 % but is drawn with a basis of 3 %, so the bases may add up to more than
  // 100.
  if (all === 0) {
    return (
      <Panel {...head}>
        <p className="hint">{t('wscc.noFiles')}</p>
      </Panel>
    )
  }
  return (
    <Panel {...head}>
      <div className="ws-kinds" dir="ltr" role="img" aria-label={t('wscc.fileTypes')}>
        {named.map(({ key, label, count, color }) => (
          <i
            key={key}
            title={`${label} · ${digits(count)}`}
            style={{ background: color, flexBasis: `${Math.max(LEAST, (100 * count) / all)}%` }}
          />
        ))}
      </div>
      <ul className="ws-legend">
        {named.map(({ key, label, count, color }) => (
          <li key={key}>
            <i className="dot" style={{ background: color }} />
            {label}
            <b>{digits(count)}</b>
          </li>
        ))}
      </ul>
    </Panel>
  )
}
