import { type RefCallback, useCallback, useState } from 'react'
import { useReducedMotion } from './useReducedMotion.ts'

const SHARE_SEEN = 0.12

/**
 * Whether a drawing may show itself: once a part of it was on screen. With reduced motion it may at once, and also where
 * nobody can tell what is on screen. The first value is the drawing's `ref`.
 */
export function useRevealOnView(): [RefCallback<Element>, boolean] {
  const isStill = useReducedMotion()
  const [wasSeen, setWasSeen] = useState(typeof IntersectionObserver === 'undefined')
  const watch = useCallback((element: Element | null) => {
    if (!element || typeof IntersectionObserver === 'undefined') return undefined
    const observer = new IntersectionObserver(
      (entries) => {
        if (!entries.some(({ isIntersecting }) => isIntersecting)) return
        setWasSeen(true)
        observer.disconnect()
      },
      { threshold: SHARE_SEEN },
    )
    observer.observe(element)
    return () => observer.disconnect()
  }, [])
  return [watch, wasSeen || isStill]
}
