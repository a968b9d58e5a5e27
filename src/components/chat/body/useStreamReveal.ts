import { useEffect, useRef, useState } from 'react'
import { revealStep } from './reveal.ts'

/** The part of a streamed text to show now. It grows from frame to frame, whatever the bursts it arrives in. */
export function useStreamReveal(text: string, active: boolean): string {
  // Has a fraction while the text is catching up.
  const [position, setPosition] = useState(text.length)
  const lastFrame = useRef(0)
  const { length } = text

  useEffect(() => {
    if (!active || position >= length) {
      lastFrame.current = 0
      setPosition(length)
      return
    }
    const frame = requestAnimationFrame((now) => {
      const interval = lastFrame.current ? Math.max(4, now - lastFrame.current) : undefined
      lastFrame.current = now
      setPosition(position + revealStep(length - position, interval))
    })
    return () => cancelAnimationFrame(frame)
  }, [length, active, position])

  // Half of an emoji is no letter.
  return active ? text.slice(0, position).replace(/[\uD800-\uDBFF]$/, '') : text
}
