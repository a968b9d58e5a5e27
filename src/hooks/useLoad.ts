import { type DependencyList, useCallback, useEffect, useRef, useState } from 'react'
import { errorTextOf } from '../lib/errors.ts'

export interface Loaded<T> {
  /** Null until the first answer. A failure keeps what was there. */
  data: T | null
  /** What went wrong the last time; null when nothing did. */
  error: string | null
  loading: boolean
  reload(): void
}

/** Asks at once, and again whenever a dependency changes. Only the answer to the newest question counts. */
export function useLoad<T>(load: () => Promise<T>, deps: DependencyList): Loaded<T> {
  const [state, setState] = useState<Omit<Loaded<T>, 'reload'>>({ data: null, error: null, loading: true })
  const newest = useRef(0)
  const latest = useRef(load)
  useEffect(() => {
    latest.current = load
  })

  const reload = useCallback(() => {
    newest.current += 1
    const question = newest.current
    const answer = (change: Partial<Loaded<T>>) => {
      if (question === newest.current) setState((last) => ({ ...last, ...change, loading: false }))
    }
    setState((last) => (last.loading ? last : { ...last, loading: true }))
    latest.current().then(
      (data) => answer({ data, error: null }),
      (error) => answer({ error: errorTextOf(error) || String(error) }),
    )
  }, [])

  useEffect(() => {
    reload()
    return () => {
      newest.current += 1
    }
  }, [reload, ...deps])

  return { ...state, reload }
}
