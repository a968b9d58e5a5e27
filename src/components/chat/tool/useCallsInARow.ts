import { type RefObject, useLayoutEffect, useState } from 'react'

/**
 * Which call of its tone a card shows, counted from the last row of another kind. The drawn neighbours are what
 * counts: rows that draw nothing do not interrupt.
 */
export function useCallsInARow(card: RefObject<HTMLElement | null>, tone: string): number {
  const [count, setCount] = useState(1)
  useLayoutEffect(() => {
    let calls = 1
    for (let above = card.current?.previousElementSibling; above; above = above.previousElementSibling) {
      if (above.getAttribute('data-tone') !== tone) break
      calls += 1
    }
    setCount(calls)
  })
  return count
}
