import { UserRound } from 'lucide-react'
import type { ChatMessage } from '../../../../shared/session.ts'
import { useT } from '../../../hooks/useT.ts'
import { useAppStore } from '../../../store/appStore.ts'
import { useTimeOfDay } from '../hooks/useTimeOfDay.ts'

/** The stamps of what was typed while the agent worked. */
const STAMPS = new Map([
  ['queued', 'mv.stamp.queued'],
  ['steer', 'mv.stamp.steered'],
])

export function UserRow({ msg }: { msg: ChatMessage }) {
  const t = useT()
  const timeOfDay = useTimeOfDay()
  const isWaiting = useAppStore((s) => s.heldRows.includes(msg.id))
  // Once the agent has it, a message waits no longer.
  const stamp = msg.model === 'queued' && !isWaiting ? undefined : STAMPS.get(msg.model ?? '')
  return (
    <article className={msg.model === 'steer' ? 'user-row is-steer' : 'user-row'}>
      <header className="row-gutter">
        <UserRound size={12} aria-hidden />
        <span>{t('mv.gutter.you')}</span>
        <span aria-hidden>·</span>
        <time>{timeOfDay(msg.timestamp)}</time>
        {stamp && <span className="tag">{t(stamp)}</span>}
      </header>
      <div className="user-text" dir="auto">
        {msg.images && msg.images.length > 0 && (
          <div className="user-images">
            {msg.images.map((image, at) => (
              // biome-ignore lint/suspicious/noArrayIndexKey: the images of a sent message never change
              <img key={at} src={image} alt="" draggable={false} />
            ))}
          </div>
        )}
        {msg.content}
      </div>
    </article>
  )
}
