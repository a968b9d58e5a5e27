/*
 * Shows the status of a tool call as an icon and a short text, with a longer wording in the
 * tooltip. A single table decides all three, so a status is added in one place.
 */
import { Check, Square, X } from 'lucide-react'
import type { ComponentType } from 'react'
import { useT } from '../../../hooks/useT.ts'
import { formatStepTime } from '../../../lib/format/durations.ts'
import { Spinner } from '../../ui/Spinner.tsx'
import type { CallStatus } from './toolResult.ts'

/**
 * Typed over every status, so the compiler asks for an entry when a new one is introduced.
 */
const PILLS: Record<CallStatus, { Icon: ComponentType<{ size?: number }>; text: string; tip: string }> = {
  running: { Icon: Spinner, text: 'mv.pill.running', tip: 'chat.run.running' },
  stopped: { Icon: Square, text: 'mv.notice.stop', tip: 'mv.notice.stop' },
  done: { Icon: Check, text: 'mv.pill.ok', tip: 'chat.run.done' },
  denied: { Icon: X, text: 'mv.pill.denied', tip: 'chat.deny' },
  error: { Icon: X, text: 'mv.pill.error', tip: 'chat.run.failed' },
}

/** How a call goes, and how long it took when it went well. */
export function StatusPill({ status, ms = 0 }: { status: CallStatus; ms?: number | undefined }) {
  const t = useT()
  const { Icon, text, tip } = PILLS[status]
  // An empty time is dropped from both the tooltip and the pill, so calls that did not end well
  // show none.
  const time = status === 'done' ? formatStepTime(ms) : ''
  return (
    <span className="tool-pill" title={[t(tip), time].filter(Boolean).join(' · ')}>
      <Icon size={11} />
      {t(text)}
      {time && <bdi dir="ltr"> {time}</bdi>}
    </span>
  )
}
