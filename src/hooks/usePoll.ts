import { type DependencyList, useEffect } from 'react'
import { type Loaded, useLoad } from './useLoad.ts'

/**
 * Asks at once, and again some time after each answer, so that a slow one is never overtaken. A dependency that changes
 * is not waited for.
 */
export function usePoll<T>(load: () => Promise<T>, ms: number, deps: DependencyList = []): Loaded<T> {
  const loaded = useLoad(load, deps)
  const { loading, reload } = loaded
  useEffect(() => {
    if (loading) return
    const timer = setTimeout(reload, ms)
    return () => clearTimeout(timer)
  }, [loading, reload, ms])
  return loaded
}
