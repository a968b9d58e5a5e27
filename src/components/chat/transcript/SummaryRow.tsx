import { useT } from '../../../hooks/useT.ts'
import { FoldRow } from '../cards/FoldRow.tsx'

/** What the model reads in place of all that was said before it. */
export function SummaryRow({ content }: { content: string }) {
  const t = useT()
  return (
    <FoldRow
      tone="neutral"
      hints={[t('mv.gate.details'), t('mv.gate.hide')]}
      head={
        <>
          <span className="tag">{t('mv.notice.compact')}</span>
          <span className="fold-brief">{t('mv.summary')}</span>
        </>
      }
    >
      <pre className="fold-text" dir="auto">
        {content.replace(/^\s*\[[^\]]*\]\s*/, '')}
      </pre>
    </FoldRow>
  )
}
