import { useMemo, useRef, useState } from 'react'
import type { ChatMessage } from '../../../../shared/session.ts'
import { useIsAtWork } from '../hooks/useIsAtWork.ts'
import { parseJsonObject } from './engineJson.ts'
import { ToolDrawer } from './ToolDrawer.tsx'
import { ToolHead } from './ToolHead.tsx'
import { ToolResultView } from './ToolResultView.tsx'
import { callStatus } from './toolResult.ts'
import { cardFamily } from './toolTables.ts'
import { useCallsInARow } from './useCallsInARow.ts'

/** One call of a tool: what it does, how it goes, and what came of it. */
export function ToolCard({ msg, result }: { msg: ChatMessage; result?: ChatMessage | undefined }) {
  const args = useMemo(() => parseJsonObject(msg.content) ?? {}, [msg.content])
  const [isOpen, setOpen] = useState(false)
  // Only a call that was seen at work celebrates its end. Those of an old conversation stand still.
  const [wasSeenRunning] = useState(!result)
  const card = useRef<HTMLDivElement>(null)
  const family = cardFamily(msg.toolName ?? '')
  const inARow = useCallsInARow(card, family)
  const status = callStatus(result, useIsAtWork(msg))
  return (
    <div
      ref={card}
      className={inARow > 1 ? 'frame tool-card is-stacked' : 'frame tool-card'}
      data-family={family}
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
      {result && <ToolResultView result={result} />}
    </div>
  )
}
