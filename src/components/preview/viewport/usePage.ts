/*
 * Ties one preview frame to React state. The place callback opens the frame when its element
 * mounts, the frame's events move the loading and failure state, and an effect navigates the frame
 * whenever the frame or the address changes. Console messages bypass this state and go to the
 * given console's add. The blank mark comes from one look at the body's length, five seconds after
 * the address was set.
 */
import { type RefCallback, useCallback, useEffect, useRef, useState } from 'react'
import type { PreviewConsole } from './consoleRows.ts'
import { loadFailure, openFrame, type PreviewFrame } from './frame.ts'

export interface Page {
  isLoading: boolean
  /** Why it could not be loaded. */
  failure: string | null
  isBlank: boolean
  /** For the element that the page stands in. */
  place: RefCallback<HTMLElement>
  reload(): void
  /** Files have changed: loads it again once they have come to rest. */
  reloadSoon(): void
  forgetFaults(): void
  /** What it shows now, which a link may have changed. */
  address(): Promise<string>
}

const FRESH = { isLoading: false, failure: null as string | null, isBlank: false }
const REST_MS = 300
const BLANK_MS = 5000

/** The page that is looked at, and how it fares. */
export function usePage(url: string, { add }: PreviewConsole): Page {
  const [frame, setFrame] = useState<PreviewFrame | null>(null)
  const [fate, setFate] = useState(FRESH)
  // Merges into the latest state, not into one captured at render, so late events and timers can't
  // write old fields back.
  const change = useCallback((news: Partial<typeof FRESH>) => setFate((last) => ({ ...last, ...news })), [])
  const resting = useRef<ReturnType<typeof setTimeout>>(undefined)

  // React calls the returned function when the element goes, so frame, timer and state end
  // together. A changed add would give a new callback, and React would then close the frame and
  // open another.
  const place = useCallback(
    (element: HTMLElement) => {
      const opened = openFrame(element, {
        loading: () => setFate({ ...FRESH, isLoading: true }),
        ready: () => change({ isLoading: false }),
        stopped: () => change({ isLoading: false }),
        failed(report) {
          const failure = loadFailure(report)
          // Null means that the load was aborted or was not the main frame's. The state then
          // stays, so a replaced navigation doesn't end the loading of the newer one.
          if (failure !== null) change({ isLoading: false, failure })
        },
        console: ({ level, text }) => add(level, text),
      })
      setFrame(opened)
      return () => {
        clearTimeout(resting.current)
        opened.remove()
        setFrame(null)
        setFate(FRESH)
      }
    },
    [add, change],
  )

  useEffect(() => {
    if (!frame || !url) return
    frame.src = url
    change({ isBlank: false })
    // Clearing the timer can't stop a bodyLength call already under way; this flag keeps its late
    // answer from marking the next page blank.
    let isOver = false
    const timer = setTimeout(async () => {
      // A rejected call counts as -1, like a page without a body, so only a measured 0 is blank.
      const length = await frame.bodyLength().catch(() => -1)
      if (length === 0 && !isOver) change({ isBlank: true })
    }, BLANK_MS)
    return () => {
      isOver = true
      clearTimeout(timer)
    }
  }, [frame, url, change])

  const load = () => void frame?.reload().catch(() => {})
  const forgetFaults = () => change({ failure: null, isBlank: false })
  return {
    ...fate,
    place,
    reload() {
      forgetFaults()
      load()
    },
    reloadSoon() {
      // Each call starts the wait anew: changes at 0, 100 and 200 ms lead to one load at 500 ms.
      clearTimeout(resting.current)
      resting.current = setTimeout(load, REST_MS)
    },
    forgetFaults,
    address: async () => (await frame?.address().catch(() => '')) || url,
  }
}
