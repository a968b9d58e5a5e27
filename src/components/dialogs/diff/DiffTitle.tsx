/*
 * Builds the heading of a diff from its request: the title, the path with a copy button, the line
 * counts and a button for the whole patch. The path and patch parts appear only when the request
 * has them.
 */
import { FileDiff } from 'lucide-react'
import { useT } from '../../../i18n/hooks.ts'
import type { DiffViewRequest } from '../../../store/state.ts'
import { CopyButton } from './CopyButton.tsx'
import { DiffCounts } from './DiffCounts.tsx'
import type { DiffStats } from './lineStats.ts'

export function DiffTitle({ request, stats }: { request: DiffViewRequest; stats: DiffStats | null }) {
  const t = useT()
  const { title, path, oldText, newText, patch } = request
  // The stamp for a new file needs new text and no old text: "" to "a" gets it, "a" to "b"
  // doesn't, and neither does a request without both texts.
  return (
    <span className="diff-title">
      <FileDiff size={15} aria-hidden />
      <span className="diff-name" dir="auto" title={title}>
        {title}
      </span>
      {path && (
        <>
          <code title={path}>
            <bdi dir="ltr">{path}</bdi>
          </code>
          <CopyButton text={path} title={t('diff.copyPath')} />
        </>
      )}
      {newText && !oldText && <span className="card-stamp is-ok">{t('diff.newFile')}</span>}
      <DiffCounts stats={stats} />
      {patch && <CopyButton text={patch} title={t('diff.copyPatch')} label={t('diff.copyPatch')} />}
    </span>
  )
}
