/*
 * Renders what the preview offers while there is no page: the error if there is one, three fixed
 * ways to open something, and the targets that were detected. Two of the fixed buttons call the
 * app store and one focuses the address field, while a detected target goes to the start function
 * of the shared preview object. The component keeps no state of its own.
 */
import { useT } from '../../hooks/useT.ts'
import { useAppStore } from '../../store/appStore.ts'
import { PreviewIcon } from '../icons/index.tsx'
import { Button } from '../ui/Button.tsx'
import { EmptyState as Empty } from '../ui/EmptyState.tsx'
import { Spinner } from '../ui/Spinner.tsx'
import { ErrorCard } from './ErrorCard.tsx'
import { TargetIcon } from './TargetIcon.tsx'
import type { Preview } from './usePreview.ts'

/** What a target's button does. */
const HINTS = {
  dev: 'preview.start',
  static: 'preview.dir',
  file: 'preview.dir',
  artifact: 'preview.openFile',
}

/** No page yet: why, and the ways to one. */
export function EmptyState({ preview }: { preview: Preview }) {
  const t = useT()
  // Read once per render without subscribing, since only functions are taken. A change in the
  // store does not render this component again.
  const { startDevPreview, startStaticPreview } = useAppStore.getState()
  const { error, status, dismissError, targets, start, addressField } = preview
  const { list, isDetecting } = targets
  // An ellipsis stands for the count until detection is over; three targets then give '3'. A '0'
  // is never seen, because the block with the heading is left out when detection has ended with an
  // empty list.
  const found = isDetecting ? '…' : String(list.length)
  return (
    <div className="preview-empty">
      <Empty icon={<PreviewIcon size={40} />} title={t('preview.empty.title')} sub={t('preview.empty.hint')}>
        {error && <ErrorCard error={error} lines={status?.dev.lines ?? []} onClose={dismissError} />}
        <div className="preview-buttons">
          <Button variant="primary" onClick={() => void startDevPreview()}>
            {t('preview.runDev')}
          </Button>
          <Button onClick={() => void startStaticPreview()}>{t('preview.dir')}</Button>
          <Button onClick={() => addressField.current?.focus()}>{t('preview.openUrl')}</Button>
        </div>
        {(isDetecting || list.length > 0) && (
          <div className="preview-found">
            <h3 className="micro-label">
              {t('preview.autoDetected', undefined, { script: found })}
              {isDetecting && <Spinner size={11} />}
            </h3>
            {list.map((target) => (
              <button
                type="button"
                key={`${target.kind} ${target.label}`}
                title={t(HINTS[target.kind])}
                onClick={() => start(target)}
              >
                <TargetIcon target={target} />
                <bdi dir="ltr">{target.label}</bdi>
              </button>
            ))}
          </div>
        )}
      </Empty>
    </div>
  )
}
