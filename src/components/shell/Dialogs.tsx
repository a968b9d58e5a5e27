import type { ComponentType } from 'react'
import { type Dialog, useSurfaces } from '../../hooks/surfaces.ts'
import { type AppStore, useAppStore } from '../../store/appStore.ts'
import { SurfaceErrorBoundary } from './SurfaceErrorBoundary.tsx'

interface Opening {
  isOpen: (store: AppStore) => boolean
  /** For a dialog that can't be drawn, and so can't be asked. */
  close: (store: AppStore) => void
}

const OPENINGS: Record<Dialog, Opening> = {
  palette: { isOpen: (s) => s.paletteOpen, close: (s) => s.setPalette(false) },
  modelPicker: { isOpen: (s) => s.modelPickerOpen, close: (s) => s.setModelPicker(false) },
  settings: { isOpen: (s) => s.settingsOpen, close: (s) => s.setSettings(false) },
  shortcuts: { isOpen: (s) => s.shortcutsOpen, close: (s) => s.setShortcuts(false) },
  diff: { isOpen: (s) => s.diffView !== null, close: (s) => s.setDiffView(null) },
}

/** The dialogs that are open. One that never was is not even fetched. */
export function Dialogs() {
  const { panels } = useSurfaces()
  return Object.entries(OPENINGS).map(([name, opening]) => {
    const dialog = panels[name as Dialog]
    return dialog && <OpenDialog key={name} name={name} dialog={dialog} opening={opening} />
  })
}

interface OpenDialogProps {
  name: string
  dialog: ComponentType
  opening: Opening
}

function OpenDialog({ name, dialog: Surface, opening }: OpenDialogProps) {
  const isOpen = useAppStore(opening.isOpen)
  if (!isOpen) return null
  return (
    <SurfaceErrorBoundary surface={name} onClose={() => opening.close(useAppStore.getState())}>
      <Surface />
    </SurfaceErrorBoundary>
  )
}
