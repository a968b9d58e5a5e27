import { useSyncExternalStore } from 'react'
import { useAppStore } from '../../store/appStore.ts'

const QUERY = '(prefers-reduced-motion: reduce)'

/** Whether the system or the user asks for stillness. For what a style sheet can't stop. */
export function useReducedMotion(): boolean {
  const own = useAppStore((s) => s.settings.ui?.reduceMotion === true)
  const system = useSyncExternalStore(listen, () => matchMedia(QUERY).matches)
  return own || system
}

function listen(change: () => void): () => void {
  const query = matchMedia(QUERY)
  query.addEventListener('change', change)
  return () => query.removeEventListener('change', change)
}
