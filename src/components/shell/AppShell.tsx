/*
 * Lays out the window: top bar, rail, conversation, work area, status bar and dialogs. AppShell
 * provides the surfaces by context and Shell reads them, which takes two components, since one
 * can't read a context that it provides itself. Flags in the store then decide which parts are
 * drawn.
 */
import '../../styles/index.css'
import { useEffect } from 'react'
import { SurfacesContext, useSurfaces, useViewOpener } from '../../hooks/surfaces.ts'
import { useContextWindow } from '../../hooks/useContextWindow.ts'
import { sendWindowEvent, useWindowEvent } from '../../lib/windowEvents.ts'
import { useAppStore } from '../../store/appStore.ts'
import { Spinner } from '../ui/Spinner.tsx'
import { Dialogs, isWithoutWork } from './Dialogs.tsx'
import { FolderDialog } from './FolderDialog.tsx'
import { NavRail } from './rail/NavRail.tsx'
import { SurfaceErrorBoundary } from './SurfaceErrorBoundary.tsx'
import { StatusBar } from './status/StatusBar.tsx'
import { TopBar } from './topbar/TopBar.tsx'
import { useAppearance } from './useAppearance.ts'
import { useGlobalKeys } from './useGlobalKeys.ts'
import { useKnownSurfaces } from './useKnownSurfaces.ts'
import { useQuietLoading } from './useQuietLoading.ts'
import { SOON, SURFACES } from './views.ts'
import { WorkSlot } from './WorkSlot.tsx'

/** The window: everything that stands around the conversation and the work. */
export function AppShell() {
  useQuietLoading(SOON)
  return (
    <SurfacesContext value={SURFACES}>
      <Shell />
    </SurfacesContext>
  )
}

export function Shell() {
  const booted = useAppStore((s) => s.booted)
  const chatOpen = useAppStore((s) => s.chatOpen)
  const focusMode = useAppStore((s) => s.focusMode)
  const { chat: Chat, welcome } = useSurfaces().panels
  // The welcome screen covers everything else, which would only take the focus behind it.
  const isCovered = useAppStore(isWithoutWork) && welcome !== undefined
  // May be undefined when there is no search view to open, hence the optional call in the listener
  // below.
  const openSearch = useViewOpener()('search')
  // These hooks stand above the return for a store that has not booted, because React needs the
  // same hooks in the same order on every render.
  useAppearance()
  useKnownSurfaces()
  useGlobalKeys()
  useContextWindow()
  useWindowEvent('varova:open-search', () => openSearch?.())
  useEffect(() => {
    // Passes a resize of the window on as an event of the program's own, so that the listener for
    // it need not be known here.
    const reclamp = () => sendWindowEvent('varova:chat-reclamp')
    addEventListener('resize', reclamp)
    return () => removeEventListener('resize', reclamp)
  }, [])

  if (!booted) {
    return (
      <div className="shell-boot">
        <Spinner size={24} />
      </div>
    )
  }
  // Focus mode shows the conversation even when chatOpen is false, and takes away the rail, the
  // work and the status bar.
  return (
    <div className="shell" data-focus={focusMode ? 'on' : undefined}>
      <TopBar />
      {!isCovered && (
        <>
          {!focusMode && <NavRail />}
          <main className="main-row">
            {Chat && (chatOpen || focusMode) && (
              <div className="chat-slot">
                <SurfaceErrorBoundary surface="chat">
                  <Chat />
                </SurfaceErrorBoundary>
              </div>
            )}
            {!focusMode && <WorkSlot />}
          </main>
          {!focusMode && <StatusBar />}
        </>
      )}
      <Dialogs />
      <FolderDialog />
    </div>
  )
}
