/*
 * Draws a unified patch with line numbers, hunk by hunk, and points out its largest hunks.
 * `parsePatch` splits the text into meta lines and hunks, `largestHunks` picks from those, and the
 * lines of each hunk are drawn through `Line`. The button in the bar scrolls to the largest hunk
 * by way of a ref set during rendering. The verdict belongs to the run, so each hunk carries the
 * same one.
 */
import { FileDiff } from 'lucide-react'
import { useMemo, useRef } from 'react'
import { visibleText } from '../../../../shared/base/visibleText.ts'
import { useReducedMotion } from '../../../hooks/useReducedMotion.ts'
import { useT } from '../../../hooks/useT.ts'
import { useAppStore } from '../../../store/appStore.ts'
import type { DiffViewRequest } from '../../../store/state/conversation.ts'
import type { DiffStats } from '../lineStats.ts'
import { largestHunks, type PatchLine, parsePatch } from '../patch.ts'
import { runVerdict, VERDICT_TEXTS } from '../verdict.ts'
import { DiffCounts } from './DiffCounts.tsx'
import { VerdictChip } from './VerdictChip.tsx'

interface PatchViewProps {
  request: DiffViewRequest
  patch: string
  stats: DiffStats | null
}

/** A unified patch, hunk by hunk. */
export function PatchView({ request, patch, stats }: PatchViewProps) {
  const t = useT()
  const isCalm = useReducedMotion()
  const verdict = useAppStore((s) => runVerdict(s.proof.gates))
  // Memoized so that the hunk objects stay the same between renders; `largest` is built from them
  // and matched by identity below.
  const { meta, hunks } = useMemo(() => parsePatch(patch), [patch])
  const largest = useMemo(() => largestHunks(hunks), [hunks])
  // Belongs to `largest[0]`, which need not be the first hunk of the patch.
  const first = useRef<HTMLDivElement>(null)
  const showFirst = () =>
    first.current?.scrollIntoView({ block: 'center', behavior: isCalm ? 'instant' : 'smooth' })
  return (
    <>
      <div className="diff-bar">
        <VerdictChip />
        {largest.length > 0 && (
          <button type="button" className="diff-top" title={t('trust.top3Hint')} onClick={showFirst}>
            {t('trust.top3')}
          </button>
        )}
      </div>
      <section className="frame patch">
        <header>
          <FileDiff size={13} aria-hidden />
          <code dir="ltr">{visibleText(request.path || request.title)}</code>
          <DiffCounts stats={stats} />
        </header>
        <pre dir="ltr">
          {meta.length > 0 && <div className="patch-meta">{meta.join('\n')}</div>}
          {hunks.map((hunk, at) => {
            // Nothing is marked in a patch of fewer than three hunks, where `largest` is empty.
            const isLarge = largest.includes(hunk)
            const hint = [t(VERDICT_TEXTS[verdict]), ...(isLarge ? [t('trust.top3')] : [])].join(' · ')
            return (
              <div
                // biome-ignore lint/suspicious/noArrayIndexKey: a patch never changes
                key={at}
                ref={hunk === largest[0] ? first : undefined}
                className={isLarge ? 'patch-hunk is-large' : 'patch-hunk'}
                data-verdict={verdict}
                title={hint}
              >
                {hunk.lines.map((line, row) => (
                  // biome-ignore lint/suspicious/noArrayIndexKey: a patch never changes
                  <Line key={row} line={line} />
                ))}
              </div>
            )
          })}
        </pre>
      </section>
    </>
  )
}

/**
 * As a `Record` over the kinds, it fails to compile when a kind gets no sign.
 */
const SIGNS: Record<PatchLine['kind'], string> = { hunk: ' ', add: '+', del: '−', context: ' ' }

/**
 * A hunk header has neither number, so those spans stay empty; an empty text becomes one space.
 */
const Line = ({ line: { kind, oldNo, newNo, text } }: { line: PatchLine }) => (
  <div className={`patch-line is-${kind}`}>
    <span>{oldNo}</span>
    <span>{newNo}</span>
    <span>{SIGNS[kind]}</span>
    <span>{text || ' '}</span>
  </div>
)
