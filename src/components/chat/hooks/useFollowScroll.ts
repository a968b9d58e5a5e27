import { type MouseEvent, useEffect, useLayoutEffect, useRef, useState } from 'react'
import { isPrompt } from '../../../../shared/run/rows.ts'
import type { ChatMessage } from '../../../../shared/session.ts'
import { type SeenMark, seenMark, unseenLines } from '../transcript/rowsOnShow.ts'

/** Closer to the end than this counts as being there. */
const SLACK = 120
/** What grows so soon after a click was opened by it. */
const CLICK_MS = 300

interface State {
  isFollowing: boolean
  isJumping: boolean
  clickedAt: number
  /** Where the view was last. */
  top: number
  seen: SeenMark | null
}

const START: State = { isFollowing: true, isJumping: false, clickedAt: 0, top: 0, seen: null }

/**
 * Keeps the end of the conversation in view until the user scrolls away, and counts what comes meanwhile. `box`
 * scrolls, `content` grows inside.
 */
export function useFollowScroll(sessionId: string | undefined, last: ChatMessage | undefined) {
  const box = useRef<HTMLDivElement>(null)
  const content = useRef<HTMLDivElement>(null)
  const state = useRef({ ...START })
  const isEmpty = useRef(!last)
  isEmpty.current = !last
  const [atEnd, setAtEnd] = useState(true)
  const [unseen, setUnseen] = useState(0)

  function toEnd(behavior: ScrollBehavior = 'instant'): void {
    // What shows before the first message is read from its top.
    box.current?.scrollTo({ top: isEmpty.current ? 0 : box.current.scrollHeight, behavior })
  }

  function jumpToEnd(isCalm: boolean): void {
    Object.assign(state.current, { isFollowing: true, isJumping: !isCalm })
    setAtEnd(true)
    setUnseen(0)
    toEnd(isCalm ? 'instant' : 'smooth')
  }

  function look({ isOpened = false } = {}): void {
    const element = box.current
    if (!element) return
    const isAtEnd = element.scrollHeight - element.scrollTop - element.clientHeight < SLACK
    const { isFollowing, isJumping, top } = state.current
    state.current.top = element.scrollTop
    // On its way to the end, a smooth scroll passes places that are not there.
    if (!isAtEnd && isJumping) return
    // Only the user goes up. Otherwise the conversation has grown by more than the slack, and is about to be followed.
    if (!isAtEnd && isFollowing && !isOpened && element.scrollTop >= top) return
    state.current.isJumping = false
    state.current.isFollowing = isAtEnd
    setAtEnd(isAtEnd)
    if (!isAtEnd) return
    state.current.seen = seenMark(last)
    setUnseen(0)
  }

  // biome-ignore lint/correctness/useExhaustiveDependencies: another conversation begins at its end
  useLayoutEffect(() => {
    state.current = { ...START }
    setAtEnd(true)
    setUnseen(0)
    toEnd()
  }, [sessionId])

  // biome-ignore lint/correctness/useExhaustiveDependencies: it looks at what has come, whenever that was drawn
  useEffect(() => {
    const now = seenMark(last)
    const { isFollowing, seen } = state.current
    // Whoever sends a message wants to see it, and what comes of it. Nor did the click that sent it open anything.
    if (last && isPrompt(last) && seen?.id !== last.id) {
      state.current.clickedAt = 0
      jumpToEnd(true)
    } else if (!isFollowing) setUnseen((count) => count + unseenLines(seen, now))
    state.current.seen = now
  }, [last])

  // Called between layout and paint, so that what has grown is never seen out of place.
  // biome-ignore lint/correctness/useExhaustiveDependencies: it reads nothing but references
  useEffect(() => {
    const observer = new ResizeObserver(() => {
      const { isFollowing, clickedAt } = state.current
      if (!isFollowing) return
      // What the user has just opened stays where it was clicked.
      if (performance.now() - clickedAt < CLICK_MS) look({ isOpened: true })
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
      onScroll: () => look(),
      onScrollEnd() {
        state.current.isJumping = false
        look()
      },
      onClickCapture({ target }: MouseEvent) {
        // An answered plan makes room for the work that follows.
        const isAnswer = target instanceof Element && target.closest('.plan-card') !== null
        if (!isAnswer) state.current.clickedAt = performance.now()
      },
    },
    jumpToEnd,
  }
}
