/*
 * Shows how many lines came and went, and nothing when the stats are null or both counts are zero.
 */
import { useT } from '../../../hooks/useT.ts'
import type { DiffStats } from '../lineStats.ts'

export function DiffCounts({ stats }: { stats: DiffStats | null }) {
  const t = useT()
  if (!stats || stats.added + stats.removed === 0) return null
  const { added, removed } = stats
  return (
    <span className="diff-counts" dir="ltr" title={t('diff.statTitle', null, { a: added, r: removed })}>
      <ins>+{added}</ins> / <del>−{removed}</del>
    </span>
  )
}
