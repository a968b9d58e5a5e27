import { useT } from '../../../hooks/useT.ts'
import { FoldRow } from './FoldRow.tsx'

/** A record of the engine that came as a reply: kept for whoever wants to look. */
export function EngineMetaRow({ content }: { content: string }) {
  const t = useT()
  return (
    <FoldRow
      tone="neutral"
      head={
        <>
          <span className="tag" dir="ltr">
            META
          </span>
          <span className="fold-brief">{t('mv.meta.inspect')}</span>
        </>
      }
    >
      <pre className="fold-text is-short" dir="ltr">
        {content}
      </pre>
    </FoldRow>
  )
}
