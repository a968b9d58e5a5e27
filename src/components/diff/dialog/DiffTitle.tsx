/*
 * Builds the heading of the diff dialog and leaves out the parts that do not apply. An empty path
 * draws neither path nor copy button, and the new-file stamp needs a new text beside an empty old
 * one, so a request that holds only a patch gets none.
 */
import { FileDiff } from 'lucide-react'
import { visibleText } from '../../../../shared/base/visibleText.ts'
import { useT } from '../../../hooks/useT.ts'
import type { DiffViewRequest } from '../../../store/state/conversation.ts'
import { CopyButton } from '../../ui/CopyButton.tsx'
import { Stamp } from '../../ui/marks.tsx'
import type { DiffStats } from '../lineStats.ts'
import { DiffCounts } from './DiffCounts.tsx'

export function DiffTitle({ request, stats }: { request: DiffViewRequest; stats: DiffStats | null }) {
  const t = useT()
  const { path, oldText, newText, patch } = request
  // The copy buttons take the raw path and patch; only what is displayed goes through
  // `visibleText`.
  const title = visibleText(request.title)
  return (
    <span className="diff-title">
      <FileDiff size={15} aria-hidden />
      <span className="diff-name" dir="auto" title={title}>
        {title}
      </span>
      {path && (
        <>
          <code title={path}>
            <bdi dir="ltr">{visibleText(path)}</bdi>
          </code>
          <CopyButton text={path} label={t('diff.copyPath')} />
        </>
      )}
      {newText && !oldText && <Stamp tone="ok">{t('diff.newFile')}</Stamp>}
      <DiffCounts stats={stats} />
      {patch && <CopyButton text={patch} label={t('diff.copyPatch')} isLabelled />}
    </span>
  )
}
