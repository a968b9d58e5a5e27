import { type RefObject, useEffect, useState } from 'react'

const STEP = 240
/** Less than this is no reason for a button. */
const SLACK = 4

interface Overflow {
  /** Something lies hidden before the start, or behind the end, as one reads. */
  before: boolean
  after: boolean
  scroll(towards: 'start' | 'end'): void
}

/** A row that may be longer than its place. It is measured again when its content changes. */
export function useOverflow(row: RefObject<HTMLElement | null>, content: unknown): Overflow {
  const [before, setBefore] = useState(false)
  const [after, setAfter] = useState(false)

  // biome-ignore lint/correctness/useExhaustiveDependencies: other content is wider or narrower
  useEffect(() => {
    const element = row.current
    if (!element) return
    const measure = () => {
      const hidden = hiddenOf(element)
      setBefore(hidden.before)
      setAfter(hidden.after)
    }
    const observer = new ResizeObserver(measure)
    observer.observe(element)
    element.addEventListener('scroll', measure)
    measure()
    return () => {
      observer.disconnect()
      element.removeEventListener('scroll', measure)
    }
  }, [row, content])

  function scroll(towards: 'start' | 'end'): void {
    if (!row.current) return
    const forward = getComputedStyle(row.current).direction === 'rtl' ? -STEP : STEP
    row.current.scrollBy({ left: towards === 'end' ? forward : -forward, behavior: 'smooth' })
  }
  return { before, after, scroll }
}

type Measures = Pick<HTMLElement, 'scrollLeft' | 'scrollWidth' | 'clientWidth'>

export function hiddenOf({ scrollLeft, scrollWidth, clientWidth }: Measures) {
  const room = scrollWidth - clientWidth
  // From right to left, the offset runs below zero.
  const offset = Math.abs(scrollLeft)
  return room > SLACK
    ? { before: offset > SLACK, after: offset < room - SLACK }
    : { before: false, after: false }
}
