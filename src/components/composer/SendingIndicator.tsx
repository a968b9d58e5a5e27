import { useT } from '../../hooks/useT.ts'
import { useAppStore } from '../../store/appStore.ts'

/** Fills the silence between the message and the first sign of the agent. */
export function SendingIndicator() {
  const t = useT()
  const isWaiting = useAppStore(({ running, runStartedAt, liveStreamChars, session }) => {
    const last = session?.messages.findLast(({ role }) => role !== 'user')
    return running && liveStreamChars === 0 && (last?.timestamp ?? 0) < (runStartedAt ?? 0)
  })
  return (
    <span role="status" className={isWaiting ? 'sending is-on' : 'sending'}>
      {isWaiting && t('comp.sending')}
    </span>
  )
}
