import { ArrowDown } from 'lucide-react'
import { useLayoutEffect, useRef, useState } from 'react'
import { useT } from '../../../hooks/useT.ts'
import { Button } from '../../ui/Button.tsx'
import { useStreamReveal } from './useStreamReveal.ts'

/** How far from its end the text still counts as being followed. */
const SLACK = 28

/** The reasoning itself. While it grows the end stays in view, until the user scrolls up. */
export function ThinkingText({ text, live }: { text: string; live: boolean }) {
  const t = useT()
  const revealed = useStreamReveal(text, live)
  const box = useRef<HTMLDivElement>(null)
  const [follows, setFollows] = useState(true)

  // biome-ignore lint/correctness/useExhaustiveDependencies: the text is what makes the box longer
  useLayoutEffect(() => {
    if (live && follows && box.current) box.current.scrollTop = box.current.scrollHeight
  }, [revealed, live, follows])

  const onScroll = () => {
    const { scrollHeight = 0, scrollTop = 0, clientHeight = 0 } = box.current ?? {}
    setFollows(scrollHeight - scrollTop - clientHeight < SLACK)
  }
  const tail = revealed.lastIndexOf('\n') + 1
  return (
    <div className="thinking-body">
      <div ref={box} className="thinking-text" dir="auto" onScroll={onScroll}>
        {revealed.slice(0, tail)}
        <span className="thinking-tail">{revealed.slice(tail)}</span>
      </div>
      {live && !follows && (
        <Button className="thinking-jump" onClick={() => setFollows(true)}>
          <ArrowDown size={12} aria-hidden />
          {t('chat.thinking.live')}
        </Button>
      )}
    </div>
  )
}
