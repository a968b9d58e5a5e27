import { useEffect } from 'react'
import { useAppStore } from '../../store/appStore.ts'

const QUIET_MS = 5000

/**
 * Fetches scripts ahead of their first use. Setting up the editor holds the page for a quarter of a second: not at the
 * start, and never while an answer streams.
 */
export function useQuietLoading(loads: readonly (() => Promise<unknown>)[]): void {
  const quiet = useAppStore((s) => s.booted && !s.running)
  useEffect(() => {
    if (!quiet) return
    let isOver = false
    const timer = setTimeout(async () => {
      for (const load of loads) if (!isOver) await load()
    }, QUIET_MS)
    return () => {
      isOver = true
      clearTimeout(timer)
    }
  }, [quiet, loads])
}
