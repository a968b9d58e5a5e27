/*
 * Compares two texts in the code editor, with a switch between two columns and one. The choice
 * lives here and reaches the editor as `isSplit`; the run's verdict goes on the frame as a data
 * attribute.
 */
import { useState } from 'react'
import { useT } from '../../../hooks/useT.ts'
import { useAppStore } from '../../../store/appStore.ts'
import type { DiffViewRequest } from '../../../store/state/conversation.ts'
import { lazySurface } from '../../ui/lazySurface.tsx'
import { SegmentedControl } from '../../ui/SegmentedControl.tsx'
import { runVerdict } from '../verdict.ts'
import { VerdictChip } from './VerdictChip.tsx'

/**
 * The dynamic import keeps the editor's module out of the static imports here; the loader hands on
 * its default export.
 */
const DiffEditor = lazySurface(async () => (await import('../../editor/DiffEditor.tsx')).default)

/** The old and the new text in the code editor. */
export function TextDiff({ request }: { request: DiffViewRequest }) {
  const t = useT()
  const verdict = useAppStore((s) => runVerdict(s.proof.gates))
  // Each request starts side by side.
  const [unified, setUnified] = useState<DiffViewRequest>()
  // The state holds the request that was switched to unified, not a flag: a new request object
  // differs from it, so the view is split again without a reset.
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
        <DiffEditor
          path={request.path}
          oldText={request.oldText}
          newText={request.newText}
          isSplit={isSplit}
        />
      </div>
    </>
  )
}
