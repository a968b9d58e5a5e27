import { useT } from '../../../i18n/hooks.ts'
import type { GateLine } from '../../../lib/chat/gateLines.ts'
import { FoldRow } from './FoldRow.tsx'

/** The verdict of one of the engine's gates. */
export function GateRow({ gate, content }: { gate: GateLine; content: string }) {
  const t = useT()
  const { tag, tone, verdict, brief } = gate
  return (
    <FoldRow
      tone={tone}
      hints={[t('mv.gate.details'), t('mv.gate.hide')]}
      head={
        <>
          <span className="fold-verb" dir="ltr">
            {tag}
          </span>
          {verdict && (
            <span className="card-stamp" dir="ltr">
              {verdict}
            </span>
          )}
          <span className="fold-brief" dir="auto">
            {brief}
          </span>
        </>
      }
    >
      <pre className="fold-text" dir="auto">
        {content}
      </pre>
    </FoldRow>
  )
}
