import { useMemo, useRef, useState } from 'react'
import { parseRecord } from '../../../../shared/base/parseRecord.ts'
import type { ChatMessage } from '../../../../shared/session.ts'
import { useIsAtWork } from '../hooks/useIsAtWork.ts'
import { lookOf } from './looks.ts'
import { ToolDrawer } from './ToolDrawer.tsx'
import { ToolHead } from './ToolHead.tsx'
import { ToolResultView } from './ToolResultView.tsx'
import { callStatus, isUsersNo } from './toolResult.ts'
import { useCallsInARow } from './useCallsInARow.ts'

/** One call of a tool: what it does, how it goes, and what came of it. */
export function ToolCard({ msg, result }: { msg: ChatMessage; result?: ChatMessage | undefined }) {
  const args = useMemo(() => parseRecord(msg.content) ?? {}, [msg.content])
  const [isOpen, setOpen] = useState(false)
  // Only a call that was seen at work celebrates its end. Those of an old conversation stand still.
  const [wasSeenRunning] = useState(!result)
  const card = useRef<HTMLDivElement>(null)
  const { tone } = lookOf(msg.toolName ?? '')
  const inARow = useCallsInARow(card, tone)
  const status = callStatus(result, useIsAtWork(msg))
  return (
    <div
      ref={card}
      className={inARow > 1 ? 'frame tool-card is-stacked' : 'frame tool-card'}
      data-tone={tone}
      data-status={status}
      data-live={wasSeenRunning}
    >
      <ToolHead
        msg={msg}
        args={args}
        result={result}
        status={status}
        inARow={inARow}
        isOpen={isOpen}
        onToggle={() => setOpen(!isOpen)}
      />
      {isOpen && <ToolDrawer tool={msg.toolName ?? ''} args={args} raw={msg.content} />}
      {result && !isUsersNo(result) && <ToolResultView result={result} />}
    </div>
  )
}
