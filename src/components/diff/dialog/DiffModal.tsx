/*
 * Opens a dialog for the change in the store's `diffView` and, when that request carries an
 * approval id, collects the answer to it. Buttons, answer keys and closing then lead to `decide`,
 * which sends the action and afterwards clears the view. Without an id, closing just clears it. A
 * request with a patch is drawn by `PatchView`, one without by `TextDiff`, and the stats computed
 * here also go to the title.
 */
import './texts.ts'
import { useMemo } from 'react'
import type { PermissionDecisionAction } from '../../../../shared/run/vocabulary.ts'
import { useT } from '../../../hooks/useT.ts'
import { useAppStore } from '../../../store/appStore.ts'
import type { DiffViewRequest } from '../../../store/state/conversation.ts'
import { writeForm } from '../../approval/approval.ts'
import { ReasonLine } from '../../approval/ReasonLine.tsx'
import { useAnswerKeys } from '../../approval/useAnswerKeys.ts'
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

/**
 * Actions without an entry here fall back to `default` where the buttons are drawn.
 */
const VARIANTS: { [A in PermissionDecisionAction]?: 'primary' | 'ghost' } = {
  allow: 'primary',
  always: 'ghost',
}

function DiffDialog({ request }: { request: DiffViewRequest }) {
  const t = useT()
  const { oldText, newText, patch, approvalRequestId } = request
  // Tests for `undefined`, not for emptiness: an empty patch is still a patch, as in the choice of
  // the view below.
  const stats = useMemo(
    () => (patch === undefined ? lineDiffStats(oldText, newText) : countPatchLines(patch)),
    [oldText, newText, patch],
  )
  const isAsked = approvalRequestId !== undefined
  const form = writeForm(useAppStore((s) => s.pendingApproval?.onceOnly))
  const reason = useAppStore((s) => s.pendingApproval?.reason)
  // Runs for a plain view too, with an undefined id, because hooks may not be called
  // conditionally.
  useAnswerKeys(
    approvalRequestId,
    () => form,
    ({ action }) => void decide(action),
  )

  // Reads the store when called and once more after the wait, since the state taken before it may
  // be stale by then.
  async function decide(action: PermissionDecisionAction): Promise<void> {
    const { decideApproval, setDiffView } = useAppStore.getState()
    await decideApproval(action)
    // The next request may have brought its own.
    if (useAppStore.getState().diffView === request) setDiffView(null)
  }
  // Closing an asked dialog sends a denial, so the request is not left without an answer.
  const close = () => (isAsked ? void decide('deny') : useAppStore.getState().setDiffView(null))

  return (
    <Modal
      open
      onClose={close}
      width={860}
      z={85}
      isUncalled={isAsked}
      ariaLabel={t('git.diffTitle')}
      title={<DiffTitle request={request} stats={stats} />}
      footer={
        isAsked ? (
          <div className="diff-answers">
            {form.buttons.map(({ action, text, keyCap }) => (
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
      {isAsked && <ReasonLine reason={reason} />}
      {patch === undefined ? (
        <TextDiff request={request} />
      ) : (
        <PatchView request={request} patch={patch} stats={stats} />
      )}
    </Modal>
  )
}
