/*
 * A button that sends the agent a fixed request followed by the failed output. It is disabled
 * while a run is on or its own message is being sent.
 */
import { Lightbulb } from 'lucide-react'
import { useState } from 'react'
import { useT } from '../../../hooks/useT.ts'
import { useAppStore } from '../../../store/appStore.ts'
import { Button } from '../../ui/Button.tsx'

/**
 * Ends with a separator and a line break, so the output starts on a line of its own.
 */
const REQUEST = `[error coach] The tool output below FAILED. Respond in TWO parts:
1) EXPLAIN (in my UI language, simply): what this error means, the most likely root cause, and why it happened here.
2) FIX: apply the minimal fix yourself now (edit the right file(s)), then re-run the failed command to prove it is green.
---
`

/** Asks the agent to explain a failure and to mend it. */
export function ErrorCoach({ output }: { output: string }) {
  const t = useT()
  const isRunning = useAppStore((s) => s.running)
  const sendMessage = useAppStore((s) => s.sendMessage)
  const [isAsking, setAsking] = useState(false)
  const ask = async () => {
    setAsking(true)
    try {
      // Only the first 3000 characters go along, which bounds the message however long the output
      // is.
      await sendMessage(REQUEST + output.slice(0, 3000))
    } finally {
      // Runs even if sending fails, so the button does not stay disabled.
      setAsking(false)
    }
  }
  return (
    <Button title={t('tool.explainTitle')} disabled={isRunning || isAsking} onClick={() => void ask()}>
      <Lightbulb size={12} aria-hidden />
      {t(isAsking ? 'tool.explaining' : 'tool.explainError')}
    </Button>
  )
}
