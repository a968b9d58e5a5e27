import { useEffect, useState } from 'react'

/** A value that falls back to null after a while, such as the mark "copied". Set again, it lasts as long again. */
export function useFlash<T>(ms: number): [value: T | null, flash: (value: T | null) => void] {
  const [flashed, setFlashed] = useState<{ value: T | null }>({ value: null })
  useEffect(() => {
    if (flashed.value === null) return
    const timer = setTimeout(() => setFlashed({ value: null }), ms)
    return () => clearTimeout(timer)
  }, [flashed, ms])
  return [flashed.value, (value) => setFlashed({ value })]
}
