import { useEffect } from 'react'
import { type Loaded, useLoad } from './useLoad.ts'

/** Asks at once, and again some time after each answer, so that a slow one is never overtaken. */
export function usePoll<T>(load: () => Promise<T>, ms: number): Loaded<T> {
  const loaded = useLoad(load, [])
  const { loading, reload } = loaded
  useEffect(() => {
    if (loading) return
    const timer = setTimeout(reload, ms)
    return () => clearTimeout(timer)
  }, [loading, reload, ms])
  return loaded
}
