import { type RefObject, useEffect, useLayoutEffect, useRef, useState } from 'react'
import { firstMounted } from '../transcript/rowsOnShow.ts'

const FIRST_ROWS = 100
const MORE_ROWS = 200

/** Only the newest rows are mounted, so that a long conversation opens as fast as a short one. */
export function useMountedRows(
  box: RefObject<HTMLElement | null>,
  sessionId: string | undefined,
  total: number,
  isFollowing: boolean,
): { hidden: number; showEarlier: () => void } {
  const [limit, setLimit] = useState({ sessionId, count: FIRST_ROWS })
  const count = limit.sessionId === sessionId ? limit.count : FIRST_ROWS

  const last = useRef<{ sessionId: string | undefined; hidden: number }>(undefined)
  const before = last.current?.sessionId === sessionId ? last.current?.hidden : undefined
  const hidden = firstMounted(before, total - count, isFollowing)
  useEffect(() => {
    last.current = { sessionId, hidden }
  })

  // What is being read stays in place while more is put above it.
  const fromEnd = useRef<number | null>(null)
  // biome-ignore lint/correctness/useExhaustiveDependencies: the rows above come with the count
  useLayoutEffect(() => {
    if (box.current && fromEnd.current !== null)
      box.current.scrollTop = box.current.scrollHeight - fromEnd.current
    fromEnd.current = null
  }, [count])

  return {
    hidden,
    showEarlier() {
      if (box.current) fromEnd.current = box.current.scrollHeight - box.current.scrollTop
      setLimit({ sessionId, count: total - hidden + MORE_ROWS })
    },
  }
}
