import { ChevronRight } from 'lucide-react'
import { memo, useEffect, useState } from 'react'
import { useT, useText } from '../../../hooks/useT.ts'
import { formatClock } from '../../../lib/format/durations.ts'
import { CopyButton } from '../../ui/CopyButton.tsx'
import { Orbit } from '../parts/Orbit.tsx'
import { ThinkingText } from './ThinkingText.tsx'

interface Props {
  text: string
  /** The message is being streamed. */
  active: boolean
  /** The answer has begun, so the reasoning is over. */
  answered?: boolean
  /** How long it took, as the engine measured it. */
  thinkMs?: number | undefined
}

const REASONING = { en: 'Thinking', ar: 'تفكير' }

/** The reasoning of a reply. It is open while it grows and closes when it is over, unless the user decides otherwise. */
export const ThinkingPanel = memo(function ThinkingPanel({
  text,
  active,
  answered = false,
  thinkMs = 0,
}: Props) {
  const t = useT()
  const say = useText()
  const live = active && !answered
  const [chosen, setChosen] = useState<boolean>()
  const isOpen = chosen ?? live
  // Once it was open it stays in the page, so that it can close softly.
  const [isFilled, setFilled] = useState(isOpen)
  if (isOpen && !isFilled) setFilled(true)
  const clock = useSeconds(live)
  const seconds = thinkMs > 0 ? wholeSeconds(thinkMs) : clock
  // In Arabic the word for the live state is a verb: it would say that the model is still at it.
  const over = seconds ? t('chat.thinking.thoughtFor', null, { s: seconds }) : say(REASONING)
  return (
    <section className={live ? 'thinking is-live' : 'thinking'} data-open={isOpen}>
      <div className="thinking-head">
        <button
          type="button"
          className="thinking-toggle"
          aria-expanded={isOpen}
          title={t(isOpen ? 'chat.thinking.hide' : 'chat.thinking.show')}
          onClick={() => setChosen(!isOpen)}
        >
          <Orbit size={18} live={live} />
          <span className="thinking-label">{live ? t('chat.thinking') : over}</span>
          {live && clock > 0 && (
            <span className="thinking-clock" dir="ltr">
              T+{formatClock(clock)}
            </span>
          )}
          <span className="thinking-peek" dir="auto">
            {!live && !isOpen && text.slice(0, 1000).replace(/\s+/g, ' ').trim().slice(0, 120)}
          </span>
          <ChevronRight size={13} aria-hidden className="caret" />
        </button>
        {!live && <CopyButton text={() => text} label={t('chat.thinking.copy')} ms={1400} />}
      </div>
      <div className="thinking-fold" inert={!isOpen}>
        {isFilled && <ThinkingText text={text} live={live} />}
      </div>
    </section>
  )
})

const wholeSeconds = (ms: number): number => Math.max(1, Math.round(ms / 1000))

/** Counts while it is live and keeps the last count. 0: it has never been. */
function useSeconds(live: boolean): number {
  const [seconds, setSeconds] = useState(0)
  useEffect(() => {
    if (!live) return
    const start = Date.now()
    const measure = () => setSeconds(wholeSeconds(Date.now() - start))
    const timer = setInterval(measure, 1000)
    return () => {
      clearInterval(timer)
      measure()
    }
  }, [live])
  return seconds
}
