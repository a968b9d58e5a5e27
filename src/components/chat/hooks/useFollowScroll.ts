import { useEffect, useLayoutEffect, useRef, useState } from 'react'
import type { ChatMessage } from '../../../../shared/session.ts'
import { type SeenMark, seenMark, unseenLines } from '../../../lib/chat/transcript.ts'

/** Closer to the end than this counts as being there. */
const SLACK = 120
/** What grows so soon after a click was opened by it. */
const CLICK_MS = 300

/**
 * Keeps the end of the conversation in view until the user scrolls away, and counts what comes meanwhile. `box`
 * scrolls, `content` grows inside.
 */
export function useFollowScroll(sessionId: string | undefined, last: ChatMessage | undefined) {
  const box = useRef<HTMLDivElement>(null)
  const content = useRef<HTMLDivElement>(null)
  const state = useRef({ isFollowing: true, isJumping: false, clickedAt: 0, seen: null as SeenMark | null })
  const [atEnd, setAtEnd] = useState(true)
  const [unseen, setUnseen] = useState(0)

  function toEnd(behavior: ScrollBehavior = 'instant'): void {
    box.current?.scrollTo({ top: box.current.scrollHeight, behavior })
  }

  function look(): void {
    const element = box.current
    if (!element) return
    const isAtEnd = element.scrollHeight - element.scrollTop - element.clientHeight < SLACK
    // On its way to the end, a smooth scroll passes places that are not there.
    if (!isAtEnd && state.current.isJumping) return
    state.current.isJumping = false
    state.current.isFollowing = isAtEnd
    setAtEnd(isAtEnd)
    if (!isAtEnd) return
    state.current.seen = seenMark(last)
    setUnseen(0)
  }

  // biome-ignore lint/correctness/useExhaustiveDependencies: another conversation begins at its end
  useLayoutEffect(() => {
    state.current = { isFollowing: true, isJumping: false, clickedAt: 0, seen: null }
    setAtEnd(true)
    setUnseen(0)
    toEnd()
  }, [sessionId])

  useEffect(() => {
    const now = seenMark(last)
    const { isFollowing, seen } = state.current
    if (!isFollowing) setUnseen((count) => count + unseenLines(seen, now))
    state.current.seen = now
  }, [last])

  // Called between layout and paint, so that what has grown is never seen out of place.
  // biome-ignore lint/correctness/useExhaustiveDependencies: it reads nothing but references
  useEffect(() => {
    const observer = new ResizeObserver(() => {
      const { isFollowing, clickedAt } = state.current
      if (!isFollowing) return
      // What the user has just opened stays where it was clicked.
      if (performance.now() - clickedAt < CLICK_MS) look()
      else toEnd()
    })
    for (const element of [box.current, content.current]) if (element) observer.observe(element)
    return () => observer.disconnect()
  }, [])

  return {
    box,
    content,
    atEnd,
    unseen,
    handlers: {
      onScroll: look,
      onScrollEnd() {
        state.current.isJumping = false
        look()
      },
      onClickCapture() {
        state.current.clickedAt = performance.now()
      },
    },
    jumpToEnd(isCalm: boolean) {
      Object.assign(state.current, { isFollowing: true, isJumping: !isCalm })
      setAtEnd(true)
      setUnseen(0)
      toEnd(isCalm ? 'instant' : 'smooth')
    },
  }
}
