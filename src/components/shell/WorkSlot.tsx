import { useSurfaces, type View } from '../../hooks/surfaces.ts'
import { useAppStore } from '../../store/appStore.ts'
import type { ViewName } from '../../store/state/view.ts'
import { FilesDrawer } from './FilesDrawer.tsx'
import { StageDock } from './StageDock.tsx'
import { SurfaceErrorBoundary } from './SurfaceErrorBoundary.tsx'
import { TerminalStrip } from './TerminalStrip.tsx'

/** The place beside the chat: the preview while it is open, else the view that the rail has chosen. */
export function WorkSlot() {
  const { views, panels } = useSurfaces()
  const rail = useAppStore((s) => s.rail)
  const previewOpen = useAppStore((s) => s.previewOpen)
  // A view that is not there, such as one that an older window has left behind, leads home.
  const view = views.find((one) => one.view === rail) ?? views[0]
  const Preview = previewOpen ? panels.preview : undefined
  const name = Preview ? 'preview' : view?.view === 'editor' ? 'editor' : `stage-${view?.view}`
  return (
    <div className="work-slot">
      <div className="work-main">
        <SurfaceErrorBoundary key={name} surface={name}>
          {Preview ? <Preview /> : view && <ViewPage view={view} />}
        </SurfaceErrorBoundary>
      </div>
      {panels.terminal && <TerminalStrip terminal={panels.terminal} />}
      {panels.files && <FilesDrawer key={name} files={panels.files} />}
    </div>
  )
}

/** These two fill the place by themselves. */
const FRAMELESS: ReadonlySet<ViewName> = new Set(['home', 'editor'])

const ViewPage = ({ view }: { view: View }) =>
  FRAMELESS.has(view.view) ? <view.page /> : <StageDock view={view} />
