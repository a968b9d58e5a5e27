/*
 * Lays a parsed gate line out as a folded row: the tag, the verdict and the brief stay in sight,
 * and the whole reply is mounted only once the row is open. One tone colours both the row and the
 * stamp, where 'neutral' becomes 'default'.
 */
import { useT } from '../../../hooks/useT.ts'
import { Stamp } from '../../ui/marks.tsx'
import { FoldRow } from './FoldRow.tsx'
import type { GateLine } from './gateLines.ts'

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
          <span className="tag" dir="ltr">
            {tag}
          </span>
          {verdict && (
            <Stamp tone={tone === 'neutral' ? 'default' : tone} dir="ltr">
              {verdict}
            </Stamp>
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
