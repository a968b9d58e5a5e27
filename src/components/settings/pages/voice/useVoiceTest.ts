/*
 * Runs the trial recording as a chain of phases: idle, asking, recording, busy, then ok or fail,
 * from which it can start again. The phase lives in state because it is drawn; the open recording
 * lives in a ref, so that stop and the clean-up reach the current one without a render in between.
 */
import { useEffect, useRef, useState } from 'react'
import { type Capture, canCapture, startCapture } from '../../../../lib/voice/capture.ts'
import { takesCompressed } from '../../../../lib/voice/provider.ts'
import { useAppStore } from '../../../../store/appStore.ts'
import { transcribe } from '../../../composer/voice/transcribe.ts'
import { microphoneCode } from './failures.ts'

type VoiceTest =
  | { phase: 'idle' | 'asking' | 'busy' }
  | { phase: 'recording'; since: number }
  | { phase: 'ok'; text: string }
  | { phase: 'fail'; code: string }

interface VoiceTesting {
  test: VoiceTest
  start(): Promise<void>
  stop(): Promise<void>
}

/** Speaks a sentence the way that the composer does. Leaving the page lets go of the microphone, and sends nothing. */
export function useVoiceTest(): VoiceTesting {
  const [test, setTest] = useState<VoiceTest>({ phase: 'idle' })
  const capture = useRef<Capture | null>(null)
  // Tells the code after each await whether the page is still mounted. The effect sets it to true
  // again because React's strict mode runs the clean-up once and then the effect anew.
  const isHere = useRef(true)
  useEffect(() => {
    isHere.current = true
    return () => {
      isHere.current = false
      capture.current?.drop()
      capture.current = null
    }
  }, [])
  const fail = (code: string) => setTest({ phase: 'fail', code })

  return {
    test,
    async start() {
      if (test.phase === 'asking' || test.phase === 'recording' || test.phase === 'busy') return
      if (!canCapture()) return fail('NO_MIC')
      setTest({ phase: 'asking' })
      const { settings } = useAppStore.getState()
      try {
        const started = await startCapture(settings.voice?.deviceId ?? '', takesCompressed(settings))
        // The user was asked for the microphone, and has gone elsewhere.
        if (!isHere.current) return started.drop()
        capture.current = started
        setTest({ phase: 'recording', since: Date.now() })
      } catch (error) {
        // The name of the error picks the code: NotFoundError gives NO_DEVICE, while a thrown
        // value that is no Error gives NO_MIC.
        fail(microphoneCode(error instanceof Error ? error.name : ''))
      }
    },
    async stop() {
      const ended = capture.current
      // Emptied before the first await, so a second stop finds nothing and returns, and the
      // clean-up does not drop a recording that is being finished.
      capture.current = null
      if (!ended) return
      setTest({ phase: 'busy' })
      const sound = await ended.finish()
      if (!isHere.current) return
      const reply = await transcribe(sound)
      setTest(reply.ok ? { phase: 'ok', text: reply.text } : { phase: 'fail', code: reply.error })
    },
  }
}
