import { useSyncExternalStore } from 'react'
import { useAppStore } from '../store/appStore.ts'

/** Kept, since it is asked with every frame of a reply, and each call of `matchMedia` makes a new one. */
let query: MediaQueryList | undefined
const systemQuery = () => {
  query ??= matchMedia('(prefers-reduced-motion: reduce)')
  return query
}

/** Whether the system or the user asks for stillness. For what a style sheet can't stop. */
export function useReducedMotion(): boolean {
  const own = useAppStore((s) => s.settings.ui?.reduceMotion === true)
  const system = useSyncExternalStore(listen, () => systemQuery().matches)
  return own || system
}

function listen(change: () => void): () => void {
  systemQuery().addEventListener('change', change)
  return () => systemQuery().removeEventListener('change', change)
}
