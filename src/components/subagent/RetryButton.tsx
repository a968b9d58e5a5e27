/*
 * A button that has the store retry one subagent and shows a spinner until that call is done.
 */
import { RotateCcw } from 'lucide-react'
import { useState } from 'react'
import { useT } from '../../hooks/useT.ts'
import { useAppStore } from '../../store/appStore.ts'
import { Button } from '../ui/Button.tsx'
import { Spinner } from '../ui/Spinner.tsx'

interface RetryButtonProps {
  id: string
  disabled?: boolean
  onDone?: () => void
}

/** Gives the same task to a new subagent. */
export function RetryButton({ id, disabled = false, onDone }: RetryButtonProps) {
  const t = useT()
  // Blocks a second press, which would ask for another retry of the same task.
  const [isStarting, setStarting] = useState(false)
  async function retry() {
    setStarting(true)
    await useAppStore.getState().retrySubagent(id)
    setStarting(false)
    // Called after the wait, so the caller may close or remove what holds the button.
    onDone?.()
  }
  return (
    <Button title={t('sa.retry')} disabled={disabled || isStarting} onClick={() => void retry()}>
      {isStarting ? <Spinner /> : <RotateCcw size={14} aria-hidden />}
      {t(isStarting ? 'sa.retrying' : 'sa.retry')}
    </Button>
  )
}
