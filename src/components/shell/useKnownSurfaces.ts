import { useEffect } from 'react'
import { useSurfaces } from '../../hooks/surfaces.ts'
import { useAppStore } from '../../store/appStore.ts'

/** Tells the store what the window has, so that no command leads nowhere. */
export function useKnownSurfaces(): void {
  const { views, panels } = useSurfaces()
  useEffect(() => {
    useAppStore.setState({ surfaces: [...views.map(({ view }) => view), ...Object.keys(panels)] })
  }, [views, panels])
}
