/*
 * Heads the panel with its title, the two view tabs, the state of the preview and the button that
 * closes it. It keeps no state of its own: view and phase come from `preview`, and only closing
 * goes to the store.
 */
import { X } from 'lucide-react'
import { useT } from '../../../hooks/useT.ts'
import { useAppStore } from '../../../store/appStore.ts'
import { PreviewIcon } from '../../icons/index.tsx'
import { TabList } from '../../pages/kit/TabList.tsx'
import { IconButton } from '../../ui/Button.tsx'
import type { Preview } from '../usePreview.ts'
import { AddressBar } from './AddressBar.tsx'
import { StatusLight } from './StatusLight.tsx'
import { TargetsMenu } from './TargetsMenu.tsx'

/** What is shown, how it fares, and where it comes from. */
export function Toolbar({ preview }: { preview: Preview }) {
  const t = useT()
  const setPreviewOpen = useAppStore((s) => s.setPreviewOpen)
  const { view, setView, phase } = preview
  // The state, the targets and the address bar exist in the preview view alone. Changing to the
  // browser tab unmounts them, so the draft and the history in the address bar begin anew on
  // return. The text key is built from the phase, so a new `PreviewPhase` needs its own
  // `preview.state.` text. The label speaks heading and state together, as the light is hidden
  // from screen readers.
  return (
    <header className="preview-head">
      <div className="preview-title">
        <PreviewIcon size={16} />
        <span className="eyebrow">{t('preview.eyebrow')}</span>
      </div>
      <TabList
        id="preview"
        label={t('preview.viewTabs')}
        value={view}
        onChange={setView}
        tabs={[
          { value: 'preview', label: t('preview.title') },
          {
            value: 'browser',
            label: <span title={t('preview.browserTabTip')}>{t('preview.browserTab')}</span>,
          },
        ]}
      />
      {view === 'preview' && (
        <>
          <span
            role="status"
            className="preview-state"
            aria-label={`${t('preview.status')}: ${t(`preview.state.${phase}`)}`}
          >
            <StatusLight phase={phase} />
            <span className="tag">{t(`preview.state.${phase}`)}</span>
          </span>
          <div className="preview-where">
            <TargetsMenu preview={preview} />
            <AddressBar preview={preview} />
          </div>
        </>
      )}
      <IconButton
        className="preview-close"
        aria-label={t('common.close')}
        title={t('common.close')}
        onClick={() => setPreviewOpen(false)}
      >
        <X size={15} aria-hidden />
      </IconButton>
    </header>
  )
}
