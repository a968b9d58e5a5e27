import { Check, Copy, RotateCcw } from 'lucide-react'
import { useT } from '../../../hooks/useT.ts'
import { IconButton } from '../../ui/Button.tsx'
import { AnswerFeedback } from './AnswerFeedback.tsx'

interface Props {
  onCopy: () => void
  copied: boolean
  onRetry?: (() => void) | undefined
  /** The beginning of the answer, as the user model remembers it. Without it there is nothing to rate. */
  feedbackContext?: string | undefined
  model?: string | undefined
  time?: string | undefined
}

/** What can be done with an answer. It shows while the pointer or the focus is on the row. */
export function MessageActions({ onCopy, copied, onRetry, feedbackContext, model, time }: Props) {
  const t = useT()
  const copyLabel = t(copied ? 'chat.copied' : 'chat.copy')
  const CopyIcon = copied ? Check : Copy
  return (
    <div className="message-actions">
      <IconButton className={copied ? 'is-ok' : ''} aria-label={copyLabel} title={copyLabel} onClick={onCopy}>
        <CopyIcon size={13} aria-hidden />
      </IconButton>
      {onRetry && (
        <IconButton aria-label={t('chat.retry')} title={t('chat.retry')} onClick={onRetry}>
          <RotateCcw size={13} aria-hidden />
        </IconButton>
      )}
      {feedbackContext !== undefined && <AnswerFeedback context={feedbackContext} />}
      {(model || time) && (
        <span className="actions-meta" dir="ltr" title={model}>
          {[model && (model.split('/').at(-1) || model), time].filter(Boolean).join(' · ')}
        </span>
      )}
    </div>
  )
}
