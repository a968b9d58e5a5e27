/*
 * Keeps a status region in the page and fills it when an assistant reply stops streaming.
 */
import { useEffect, useRef, useState } from 'react'
import type { ChatMessage } from '../../../shared/session.ts'
import { useT } from '../../hooks/useT.ts'

/** Tells those who hear the page that the reply is complete. */
export function ReplyAnnouncer({ last }: { last: ChatMessage | undefined }) {
  const t = useT()
  const wasStreaming = useRef(false)
  const [isDone, setIsDone] = useState(false)
  const isReply = last?.role === 'assistant'
  const isStreaming = isReply && last.streaming === true
  useEffect(() => {
    // A reply that is already complete at mount is not announced. A new stream empties the region,
    // so that its end is a change again.
    if (isStreaming || (wasStreaming.current && isReply)) setIsDone(!isStreaming)
    wasStreaming.current = isStreaming
  }, [isStreaming, isReply])
  return (
    <p className="sr-only" role="status">
      {isDone && t('chat.sr.replyDone')}
    </p>
  )
}
