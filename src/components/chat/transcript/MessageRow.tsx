/*
 * Picks the component that draws one message of the conversation. What a message is gets decided
 * by rowKind, from its role, kind and tag, so the switch here holds no rules of its own and hands
 * each component just the fields it takes. A tool call is drawn together with the message of its
 * result, while a result that has a row to itself is passed on as its own message.
 */
import { memo } from 'react'
import type { ChatMessage } from '../../../../shared/session.ts'
import { CompactionDivider } from '../cards/CompactionDivider.tsx'
import { ReviewFindingsCard } from '../cards/ReviewFindingsCard.tsx'
import { SubagentRow } from '../cards/SubagentRow.tsx'
import { VerifyRow } from '../cards/VerifyRow.tsx'
import { NoticeRow } from '../parts/NoticeRow.tsx'
import { ToolCard } from '../tool/ToolCard.tsx'
import { ToolResultView } from '../tool/ToolResultView.tsx'
import { AssistantRow } from './AssistantRow.tsx'
import { rowKind } from './rowKind.ts'
import { SummaryRow } from './SummaryRow.tsx'
import { UserRow } from './UserRow.tsx'

export interface MessageRowProps {
  msg: ChatMessage
  /** What came back from the call that the row shows. */
  result?: ChatMessage | undefined
  canRetry: boolean
  onRetry: () => void
  /** The agent's first reply of the turn. */
  turnStart: boolean
}

/** Drawn anew only when its own row has changed: keep the other values stable between renders. */
export const MessageRow = memo(function MessageRow({
  msg,
  result,
  canRetry,
  onRetry,
  turnStart,
}: MessageRowProps) {
  // The cases match the members of RowKind one for one. A kind that is added there needs a case
  // here, or the function ends without returning an element for it.
  switch (rowKind(msg)) {
    case 'hidden':
      return null
    case 'compaction':
      return <CompactionDivider content={msg.content} />
    case 'verify':
      return <VerifyRow content={msg.content} />
    case 'subagent':
      return <SubagentRow msg={msg} />
    case 'review':
      return <ReviewFindingsCard content={msg.content} />
    case 'notice':
      return <NoticeRow kind={msg.noticeKind} content={msg.content} times={msg.times} />
    case 'summary':
      return <SummaryRow content={msg.content} />
    case 'user':
      return <UserRow msg={msg} />
    case 'result':
      return <ToolResultView result={msg} />
    case 'call':
      return <ToolCard msg={msg} result={result} />
    case 'reply':
      return <AssistantRow msg={msg} canRetry={canRetry} onRetry={onRetry} turnStart={turnStart} />
  }
})
