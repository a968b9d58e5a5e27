import { lazy, Suspense, useState } from 'react'
import { useT } from '../../../hooks/useT.ts'
import { useAppStore } from '../../../store/appStore.ts'
import type { DiffViewRequest } from '../../../store/state.ts'
import { SegmentedControl } from '../../ui/SegmentedControl.tsx'
import { Spinner } from '../../ui/Spinner.tsx'
import { runVerdict } from '../verdict.ts'
import { VerdictChip } from './VerdictChip.tsx'

/** The editor is large. Whoever will need it soon can have it loaded before. */
export const loadDiffEditor = () => import('../../editor/DiffEditor.tsx')
const DiffEditor = lazy(loadDiffEditor)

/** The old and the new text in the code editor. */
export function TextDiff({ request }: { request: DiffViewRequest }) {
  const t = useT()
  const verdict = useAppStore((s) => runVerdict(s.proof.gates))
  // Each request starts side by side.
  const [unified, setUnified] = useState<DiffViewRequest>()
  const isSplit = unified !== request
  return (
    <>
      <div className="diff-bar">
        <VerdictChip />
        <SegmentedControl
          ariaLabel={t('diff.view')}
          value={isSplit ? 'split' : 'unified'}
          options={[
            { value: 'unified', label: t('diff.viewUnified') },
            { value: 'split', label: t('diff.viewSplit') },
          ]}
          onChange={(value) => setUnified(value === 'unified' ? request : undefined)}
        />
      </div>
      <div className="frame diff-text" data-verdict={verdict}>
        <Suspense fallback={<Spinner size={18} />}>
          <DiffEditor
            path={request.path}
            oldText={request.oldText}
            newText={request.newText}
            isSplit={isSplit}
          />
        </Suspense>
      </div>
    </>
  )
}
