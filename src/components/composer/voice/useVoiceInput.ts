import { useEffect, useRef, useState } from 'react'
import { useFlash } from '../../../hooks/useFlash.ts'
import { useText } from '../../../hooks/useT.ts'
import type { Text } from '../../../i18n/dictionary.ts'
import { type Capture, canCapture, startCapture } from '../../../lib/voice/capture.ts'
import { microphoneFailure, voiceFailure } from '../../../lib/voice/errors.ts'
import { watchLevel } from '../../../lib/voice/levelMeter.ts'
import { takesCompressed } from '../../../lib/voice/provider.ts'
import { useAppStore } from '../../../store/appStore.ts'
import { useDraft } from '../../../store/conversation/draft.ts'
import { writeAtCaret } from '../field.ts'
import { sendDraft } from '../send.ts'
import { transcribe } from './transcribe.ts'

export type VoicePhase = 'idle' | 'listening' | 'processing' | 'result'

interface VoiceInput {
  phase: VoicePhase
  /** When the recording began. */
  since: number
  /** How loud it is, from 0 to 1. Null when that can't be told. */
  level: number | null
  transcript: string
  start(): Promise<void>
  finish(): Promise<void>
}

const RESULT_MS = 2600

/** From the microphone into the field. Whatever ends it lets go of the microphone. */
export function useVoiceInput(): VoiceInput {
  const text = useText()
  const [phase, setPhase] = useState<VoicePhase>('idle')
  const [since, setSince] = useState(0)
  const [level, setLevel] = useState<number | null>(null)
  const [transcript, show] = useFlash<string>(RESULT_MS)
  const recording = useRef<Recording | null>(null)

  /** Takes the recording out, with its meter stopped. */
  function take(): Capture | undefined {
    const taken = recording.current
    recording.current = null
    taken?.stopMeter?.()
    return taken?.capture
  }
  // biome-ignore lint/correctness/useExhaustiveDependencies: at the end only
  useEffect(() => () => take()?.drop(), [])

  function fail(why: Text): void {
    setPhase('idle')
    useAppStore.getState().notify(text(why))
  }

  async function start(): Promise<void> {
    if (recording.current || phase === 'processing') return
    show(null)
    const { settings } = useAppStore.getState()
    // Told before a word is said, not after.
    if (settings.voice.asrProvider === 'off') return fail(voiceFailure('VOICE_DISABLED'))
    if (!canCapture()) return fail('chat.voice.unsupported')
    const own: Recording = {}
    recording.current = own
    try {
      const capture = await startCapture(settings.voice.deviceId, takesCompressed(settings))
      // Nobody listens any more: the user was asked for the microphone, and has gone elsewhere.
      if (recording.current !== own) return capture.drop()
      own.capture = capture
    } catch (error) {
      if (recording.current !== own) return
      recording.current = null
      return fail(microphoneFailure(error instanceof Error ? error.name : ''))
    }
    setLevel(null)
    setSince(Date.now())
    setPhase('listening')
    try {
      own.stopMeter = watchLevel(own.capture.stream, setLevel)
    } catch {
      // The ring then shows its steady form.
    }
  }

  async function finish(): Promise<void> {
    const capture = take()
    if (!capture) return
    setPhase('processing')
    const spokenIn = useAppStore.getState().session?.id
    const reply = await transcribe(await capture.finish())
    if (!reply.ok) return fail(voiceFailure(reply.error))
    setPhase('idle')
    show(reply.text)
    writeAtCaret(reply.text)
    const { settings, session, notify } = useAppStore.getState()
    // What was said to one conversation is not sent to another.
    if (!settings.voice.autoSend || session?.id !== spokenIn) return notify(text('chat.voice.done'))
    await sendDraft()
    // What could not be sent stands in the field, and the user was told why.
    if (!useDraft.getState().text) notify(text('chat.voice.sent'))
  }

  const shown = phase === 'idle' && transcript ? 'result' : phase
  return { phase: shown, since, level, transcript: transcript ?? '', start, finish }
}

/** Without a capture, the microphone is being asked for. */
interface Recording {
  capture?: Capture
  stopMeter?: () => void
}
