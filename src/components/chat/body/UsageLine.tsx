/*
 * Shows the figures of a finished reply on one line, leaving out whatever the message does not
 * carry.
 */
import { Check } from 'lucide-react'
import { memo } from 'react'
import type { ChatMessage } from '../../../../shared/session.ts'
import { useT } from '../../../hooks/useT.ts'
import { formatReplyTime } from '../../../lib/format/durations.ts'
import { formatCost } from '../../../lib/format/money.ts'

/** What a reply took: time, tokens and money. */
export const UsageLine = memo(function UsageLine({ msg }: { msg: ChatMessage }) {
  const t = useT()
  const { streaming, usage, thinkMs = 0 } = msg
  // An absent thinkMs counts as 0, so a message with neither usage nor time gets no empty line. A
  // usage of zero cost is still an object and is shown.
  if (streaming || !(usage || thinkMs > 0)) return null
  return (
    <div className="usage-line" dir="ltr">
      {msg.model !== 'error' && <Check size={11} aria-hidden />}
      {thinkMs >= 50 && <span>{formatReplyTime(thinkMs)}</span>}
      {usage && (
        <>
          <bdi>
            {t('chat.tokens', null, {
              in: `${usage.estimated ? '≈' : ''}${usage.inputTokens}`,
              out: usage.outputTokens,
            })}
          </bdi>
          <span>{formatCost(usage)}</span>
        </>
      )}
    </div>
  )
})
