/*
 * Shows the voice button and, beside it, a status box with the phase, the running time and the
 * transcript. The state and the microphone belong to useVoiceInput; this part only draws them and
 * calls start or finish. Recording starts on mount, because the press that loaded the component
 * already asked for it.
 */
import { Check, Mic, Square } from 'lucide-react'
import { useEffect } from 'react'
import { useNow } from '../../../hooks/useNow.ts'
import { useT } from '../../../hooks/useT.ts'
import { formatClock } from '../../../lib/format/durations.ts'
import { Spinner } from '../../ui/Spinner.tsx'
import { LevelRing } from './LevelRing.tsx'
import { useVoiceInput, type VoicePhase } from './useVoiceInput.ts'

/**
 * The Record type demands an icon for each phase, so a phase added to VoicePhase doesn't compile
 * until it has one here.
 */
const ICONS: Record<VoicePhase, React.ReactNode> = {
  idle: <Mic size={15} aria-hidden />,
  listening: <Square size={10} fill="currentColor" aria-hidden />,
  processing: <Spinner size={14} />,
  result: <Check size={15} aria-hidden />,
}

/** The button with what it hears. */
export function Recorder() {
  const t = useT()
  const { phase, since, level, transcript, start, finish } = useVoiceInput()
  // biome-ignore lint/correctness/useExhaustiveDependencies: the press that brought this here was the first
  useEffect(() => void start(), [])
  // Only a press while listening finishes; from idle or result it starts a new recording.
  const isListening = phase === 'listening'
  const label = t(isListening ? 'chat.voice.stop' : 'chat.voice.title')
  return (
    <div className={`voice is-${phase}`}>
      <button
        ref={takeFocus}
        type="button"
        className="composer-button press"
        aria-label={label}
        title={label}
        aria-pressed={isListening}
        disabled={phase === 'processing'}
        onClick={() => void (isListening ? finish() : start())}
      >
        {isListening && <LevelRing level={level} />}
        {ICONS[phase]}
      </button>
      <div role="status" className={phase === 'idle' ? '' : 'float composer-pop voice-state'}>
        {phase !== 'idle' && <b>{t(`chat.voice.${phase}`)}</b>}
        {isListening && <Clock since={since} />}
        {isListening && level === null && <small>{t('chat.voice.steady')}</small>}
        {transcript && <p dir="auto">{transcript}</p>}
      </div>
    </div>
  )
}

/**
 * Kept outside the component so that the ref stays the same function. A new one on each render
 * would make React call it again and pull the focus back with every change of the level.
 */
const takeFocus = (button: HTMLButtonElement | null): void => button?.focus()

/**
 * The last tick can be older than the start: with now at 5000 and since at 5200, the clock shows 0
 * and not a negative time.
 */
function Clock({ since }: { since: number }) {
  const now = useNow(1000)
  return <time dir="ltr">{formatClock(Math.max(0, now - since) / 1000)}</time>
}
