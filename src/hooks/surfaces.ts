import { type ComponentType, createContext, use } from 'react'
import type { Text } from '../i18n/dictionary.ts'
import { useAppStore } from '../store/appStore.ts'
import type { DialogName, PanelName, ViewName } from '../store/state/view.ts'

/** A view of the work slot. */
export interface View {
  /** What the store's `rail` says while it is shown. */
  view: ViewName
  no: string
  /** Where the rail shows it; without one, it is reached in another way. */
  group?: 'primary' | 'more'
  /** Its name. */
  label: Text
  icon: ComponentType<{ size?: number; strokeWidth?: number }>
  /** One whose script comes later can be fetched ahead. */
  page: ComponentType & { load?: () => Promise<unknown> }
}

/** What the window can show. Whatever opens a surface asks here whether it is there. */
export interface Surfaces {
  views: readonly View[]
  /** Dialogs are drawn while the store says that they are open. */
  panels: Partial<Record<Exclude<PanelName, 'files'> | DialogName, ComponentType>> & {
    files?: ComponentType<FilesProps>
  }
}

export interface FilesProps {
  /** To be told when a file was opened. */
  onOpened: () => void
}

export const SurfacesContext = createContext<Surfaces>({ views: [], panels: {} })
export const useSurfaces = (): Surfaces => use(SurfacesContext)

type Opener = (() => void) | undefined

/** The way to a view; none to one that is not there. */
export function useViewOpener(): (view: string) => Opener {
  const { views } = useSurfaces()
  const openView = useAppStore((s) => s.openView)
  return (view) => (views.some((one) => one.view === view) ? () => openView(view) : undefined)
}

/** The way to the choice of a model: the picker, else the settings. */
export function useModelPicker(): Opener {
  const { panels } = useSurfaces()
  const { setModelPicker, setSettings } = useAppStore.getState()
  if (panels.modelPicker) return () => setModelPicker(true)
  return panels.settings && (() => setSettings(true, 'models'))
}
