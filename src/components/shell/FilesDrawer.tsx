/*
 * Shows the project's files in a drawer laid over the work. A window event toggles it; the outer
 * component keeps only whether it is open, and the inner one holds the focus and key handling,
 * which thus exists only while the drawer is on the screen. Escape, the button, a click on the
 * scrim and opening a file all end in the same close function.
 */
import { FolderTree, X } from 'lucide-react'
import { type ComponentType, useRef, useState } from 'react'
import type { FilesProps } from '../../hooks/surfaces.ts'
import { useT } from '../../hooks/useT.ts'
import { useKeyLayer } from '../../lib/keyLayers.ts'
import { useWindowEvent } from '../../lib/windowEvents.ts'
import { useAppStore } from '../../store/appStore.ts'
import { IconButton } from '../ui/Button.tsx'
import { useFocusLoan } from '../ui/Modal.tsx'
import { SurfaceErrorBoundary } from './SurfaceErrorBoundary.tsx'

/** The files of the project, over the work. It closes when one of them is opened, or another view. */
export function FilesDrawer({ files }: { files: ComponentType<FilesProps> }) {
  const [open, setOpen] = useState(false)
  // Toggles from the latest value, so two events in a row cancel out even before a redraw.
  useWindowEvent('varova:toggle-files', () => setOpen((was) => !was))
  return open && <Drawer files={files} close={() => setOpen(false)} />
}

function Drawer({ files: Files, close }: { files: ComponentType<FilesProps>; close: () => void }) {
  const t = useT()
  const panel = useRef<HTMLElement>(null)
  const setPreviewOpen = useAppStore((s) => s.setPreviewOpen)
  // The panel has a tabIndex of -1, so it can take the focus from code without being a stop for
  // Tab.
  useFocusLoan(panel)
  useKeyLayer(true, ({ key }) => {
    // Other keys get undefined, so only Escape is claimed by this layer.
    if (key !== 'Escape') return undefined
    close()
    return 'take'
  })
  // Handed to the file list as its callback. Besides closing the drawer it turns the preview off.
  const onOpened = () => {
    close()
    setPreviewOpen(false)
  }
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: a shortcut for the mouse; the keys have the button
    <div
      className="drawer-scrim"
      role="presentation"
      onClick={(event) => event.target === event.currentTarget && close()}
    >
      <section ref={panel} tabIndex={-1} className="drawer" aria-label={t('pf.title')}>
        <header className="drawer-head">
          <FolderTree size={16} strokeWidth={1.7} aria-hidden />
          <span>{t('pf.title')}</span>
          <IconButton aria-label={t('diff.close')} title={t('diff.close')} onClick={close}>
            <X size={14} aria-hidden />
          </IconButton>
        </header>
        <SurfaceErrorBoundary surface="files">
          <Files onOpened={onOpened} />
        </SurfaceErrorBoundary>
      </section>
    </div>
  )
}
