import { useEffect, useRef } from 'react'
import { useKeyLayer } from '../../lib/keyLayers.ts'
import { PAUSE_MS } from '../../lib/typing.ts'
import { type ApprovalAnswer, type ApprovalForm, approvalKeyAction } from './approval.ts'

/**
 * Lets keys answer a request. Those of a sentence that was being typed as it came up are no answer, nor are the first
 * ones after the user has come back to the window. Without a form, it hears but doesn't answer.
 */
export function useAnswerKeys(
  requestId: string | undefined,
  form: () => ApprovalForm | null,
  answer: (said: ApprovalAnswer) => void,
): void {
  const quietSince = useRef(0)
  const beginAnew = () => {
    quietSince.current = performance.now()
  }
  // biome-ignore lint/correctness/useExhaustiveDependencies: each request comes up anew
  useEffect(() => {
    beginAnew()
    addEventListener('focus', beginAnew)
    return () => removeEventListener('focus', beginAnew)
  }, [requestId])

  useKeyLayer(requestId !== undefined, (event) => {
    const hasPaused = performance.now() - quietSince.current >= PAUSE_MS
    if (event.key.length === 1 || event.key === 'Backspace') beginAnew()
    const asked = form()
    const said = asked && approvalKeyAction(event, asked)
    if (!said) return undefined
    if (hasPaused) answer(said)
    return 'take'
  })
}
