import { Mic } from 'lucide-react'
import { useState } from 'react'
import { useT } from '../../../hooks/useT.ts'
import { lazySurface } from '../../ui/lazySurface.tsx'

const Recorder = lazySurface(async () => (await import('./Recorder.tsx')).Recorder)

/** Takes a task by voice. The recorder comes with the first press, and begins at once. */
export function VoiceButton() {
  const t = useT()
  const [isUsed, setUsed] = useState(false)
  if (isUsed) return <Recorder />
  const use = () => setUsed(true)
  return (
    <button
      type="button"
      className="composer-button press"
      aria-label={t('chat.voice.title')}
      title={t('chat.voice.title')}
      onPointerEnter={() => void Recorder.load()}
      onClick={() => void Recorder.load().then(use, use)}
    >
      <Mic size={15} aria-hidden />
    </button>
  )
}
