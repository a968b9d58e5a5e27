import type { ComponentType } from 'react'
import { APP_VERSION } from '../../../shared/base/version.ts'
import { useSurfaces } from '../../hooks/surfaces.ts'
import { type AppStore, useAppStore } from '../../store/appStore.ts'
import type { DialogName } from '../../store/state/view.ts'
import { SurfaceErrorBoundary } from './SurfaceErrorBoundary.tsx'

interface Opening {
  isOpen: (store: AppStore) => boolean
  /** For a dialog that can't be drawn, and so can't be asked. Without it, the reason stands in its place. */
  close?: (store: AppStore) => void
}

/** Nothing is open to work on. A conversation that has lost its folder is still there to be read. */
export const isWithoutWork = ({ workspace, focusMode, session }: AppStore): boolean =>
  workspace === '' && !focusMode && !session?.messages.length

/** Settings that could not be read say nothing of what the user has seen, and to a newcomer nothing is news. */
function hasNews({ settingsLoaded, settings }: AppStore): boolean {
  const { lastSeenVersion, onboardingDone } = settings
  return (
    settingsLoaded && lastSeenVersion !== APP_VERSION && (onboardingDone || lastSeenVersion !== undefined)
  )
}

/** In the order in which they lie on each other, where their sheets say nothing else. */
const OPENINGS: Record<DialogName, Opening> = {
  welcome: { isOpen: isWithoutWork },
  palette: { isOpen: (s) => s.paletteOpen, close: (s) => s.setPalette(false) },
  modelPicker: { isOpen: (s) => s.modelPickerOpen, close: (s) => s.setModelPicker(false) },
  settings: { isOpen: (s) => s.settingsOpen, close: (s) => s.setSettings(false) },
  shortcuts: { isOpen: (s) => s.shortcutsOpen, close: (s) => s.setShortcuts(false) },
  guide: { isOpen: (s) => s.guideOpen, close: (s) => s.setGuide(false) },
  rewind: { isOpen: (s) => s.rewindPicker !== null, close: (s) => s.setRewindPicker(null) },
  subagent: { isOpen: (s) => s.subagentDetailId !== null, close: (s) => s.closeSubagentDetail() },
  onboarding: { isOpen: (s) => s.onboardingOpen, close: (s) => s.change({ onboardingOpen: false }) },
  newProject: { isOpen: (s) => s.newProjectOpen, close: (s) => s.setNewProject(false) },
  clone: { isOpen: (s) => s.cloneOpen, close: (s) => s.setCloneOpen(false) },
  whatsNew: {
    isOpen: hasNews,
    close: (s) => s.updateSettings({ lastSeenVersion: APP_VERSION }),
  },
  diff: { isOpen: (s) => s.diffView !== null, close: (s) => s.setDiffView(null) },
}

/** The dialogs that are open. One that never was is not even fetched. */
export function Dialogs() {
  const { panels } = useSurfaces()
  return Object.entries(OPENINGS).map(([name, opening]) => {
    const dialog = panels[name as DialogName]
    return dialog && <OpenDialog key={name} name={name} dialog={dialog} opening={opening} />
  })
}

interface OpenDialogProps {
  name: string
  dialog: ComponentType
  opening: Opening
}

function OpenDialog({ name, dialog: Surface, opening }: OpenDialogProps) {
  const { isOpen, close } = opening
  if (!useAppStore(isOpen)) return null
  return (
    <SurfaceErrorBoundary surface={name} onClose={close && (() => close(useAppStore.getState()))}>
      <Surface />
    </SurfaceErrorBoundary>
  )
}
