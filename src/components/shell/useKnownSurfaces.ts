import { useEffect } from 'react'
import { useSurfaces } from '../../hooks/surfaces.ts'
import { useAppStore } from '../../store/appStore.ts'
import type { DialogName, PanelName } from '../../store/state/view.ts'

/** Tells the store what the window has, so that no command leads nowhere. */
export function useKnownSurfaces(): void {
  const { views, panels } = useSurfaces()
  useEffect(() => {
    const names = Object.keys(panels) as (PanelName | DialogName)[]
    useAppStore.setState({ surfaces: [...views.map(({ view }) => view), ...names] })
  }, [views, panels])
}
