/*
 * Shows a question with two answers as long as the store holds a resumable run: one resumes the
 * task, the other dismisses the offer. The component keeps no state of its own, so it goes away
 * when the store drops the run.
 */
import { RotateCw, X } from 'lucide-react'
import { useText } from '../../../hooks/useT.ts'
import { useAppStore } from '../../../store/appStore.ts'
import { Button, IconButton } from '../../ui/Button.tsx'

const QUESTION = {
  en: 'A previous task was interrupted — resume it?',
  ar: 'مهمة سابقة انقطعت — استئنافها؟',
}
const RESUME = { en: 'Resume', ar: 'استئناف' }
const DISMISS = { en: 'Dismiss', ar: 'تجاهل' }

/** Offers to go on with a run that the program has not lived to see the end of. */
export function ResumeChip() {
  const text = useText()
  const run = useAppStore((s) => s.resumableRun)
  // Actions are read once per drawing without subscribing; only the run itself causes a redraw.
  const { resumeTask, dismissResumable } = useAppStore.getState()
  if (!run) return null
  return (
    <aside className="resume-chip">
      <RotateCw size={14} aria-hidden />
      <span className="resume-text" title={run.task}>
        {text(QUESTION)}
      </span>
      <Button variant="primary" onClick={() => void resumeTask()}>
        {text(RESUME)}
      </Button>
      <IconButton aria-label={text(DISMISS)} title={text(DISMISS)} onClick={dismissResumable}>
        <X size={14} aria-hidden />
      </IconButton>
    </aside>
  )
}
