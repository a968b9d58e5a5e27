import './texts.ts'
import { useLayoutEffect, useMemo, useRef } from 'react'
import type { PermissionDecisionAction } from '../../../../shared/run/vocabulary.ts'
import { useT } from '../../../hooks/useT.ts'
import { useKeyLayer } from '../../../lib/keyLayers.ts'
import { useAppStore } from '../../../store/appStore.ts'
import type { DiffViewRequest } from '../../../store/state/conversation.ts'
import { approvalKeyAction, isWriting, WRITE_FORM } from '../../approval/approval.ts'
import { Button } from '../../ui/Button.tsx'
import { Modal } from '../../ui/Modal.tsx'
import { lineDiffStats } from '../lineStats.ts'
import { countPatchLines } from '../patch.ts'
import { DiffTitle } from './DiffTitle.tsx'
import { PatchView } from './PatchView.tsx'
import { TextDiff } from './TextDiff.tsx'

/** Shows a change. When the agent waits to write it, this is also where the user decides. */
export function DiffModal() {
  const request = useAppStore((s) => s.diffView)
  return request && <DiffDialog request={request} />
}

const VARIANTS: { [A in PermissionDecisionAction]?: 'primary' | 'ghost' } = {
  allow: 'primary',
  always: 'ghost',
}

function DiffDialog({ request }: { request: DiffViewRequest }) {
  const t = useT()
  const { oldText, newText, patch, approvalRequestId } = request
  const stats = useMemo(
    () => (patch === undefined ? lineDiffStats(oldText, newText) : countPatchLines(patch)),
    [oldText, newText, patch],
  )
  const isAsked = approvalRequestId !== undefined
  useAnswerKeys(request, decide)

  async function decide(action: PermissionDecisionAction): Promise<void> {
    const { decideApproval, setDiffView } = useAppStore.getState()
    await decideApproval(action)
    // The next request may have brought its own.
    if (useAppStore.getState().diffView === request) setDiffView(null)
  }
  const close = () => (isAsked ? void decide('deny') : useAppStore.getState().setDiffView(null))

  return (
    <Modal
      open
      onClose={close}
      width={860}
      z={85}
      ariaLabel={t('git.diffTitle')}
      title={<DiffTitle request={request} stats={stats} />}
      footer={
        isAsked ? (
          <div className="diff-answers">
            {WRITE_FORM.buttons.map(({ action, text, keyCap }) => (
              <Button
                key={action}
                variant={VARIANTS[action] ?? 'default'}
                // The next request takes the place of this one: the second half of a double click must not answer it.
                onClick={(event) => event.detail < 2 && void decide(action)}
              >
                {t(text)}
                <kbd aria-hidden>{keyCap}</kbd>
              </Button>
            ))}
          </div>
        ) : (
          <Button onClick={close}>{t('diff.close')}</Button>
        )
      }
    >
      {patch === undefined ? (
        <TextDiff request={request} />
      ) : (
        <PatchView request={request} patch={patch} stats={stats} />
      )}
    </Modal>
  )
}

/** Someone who has not typed for so long has seen the dialog. */
const PAUSE_MS = 800

/** Lets keys answer the request. Those of a sentence that was being typed as the dialog came up are no answer. */
function useAnswerKeys(request: DiffViewRequest, decide: (action: PermissionDecisionAction) => void): void {
  const typedAt = useRef(Number.NEGATIVE_INFINITY)
  // biome-ignore lint/correctness/useExhaustiveDependencies: each request comes up anew
  useLayoutEffect(() => {
    if (isWriting(document.activeElement)) typedAt.current = performance.now()
  }, [request])
  useKeyLayer(request.approvalRequestId !== undefined, (event) => {
    const said = approvalKeyAction(event, WRITE_FORM)
    if (!said) return undefined
    const now = performance.now()
    if (now - typedAt.current < PAUSE_MS) typedAt.current = now
    else decide(said.action)
    return 'take'
  })
}
