import { Check, X } from 'lucide-react'
import type { ChatMessage } from '../../../../shared/session.ts'
import { useT } from '../../../i18n/hooks.ts'
import { callStatus } from '../../../lib/chat/toolResult.ts'
import { formatStepTime } from '../../../lib/format/durations.ts'
import { Spinner } from '../../ui/Spinner.tsx'

const PILLS = {
  running: { Icon: Spinner, text: 'mv.pill.running', tip: 'chat.run.running' },
  done: { Icon: Check, text: 'mv.pill.ok', tip: 'chat.run.done' },
  denied: { Icon: X, text: 'mv.pill.denied', tip: 'chat.deny' },
  error: { Icon: X, text: 'mv.pill.error', tip: 'chat.run.failed' },
}

/** How a call goes, and how long it took when it went well. */
export function StatusPill({ startedAt, result }: { startedAt: number; result: ChatMessage | undefined }) {
  const t = useT()
  const status = callStatus(result)
  const { Icon, text, tip } = PILLS[status]
  const time = result && status === 'done' ? formatStepTime(result.timestamp - startedAt) : ''
  return (
    <span className="tool-pill" title={[t(tip), time].filter(Boolean).join(' · ')}>
      <Icon size={11} />
      {t(text)}
      {time && <bdi dir="ltr"> {time}</bdi>}
    </span>
  )
}
