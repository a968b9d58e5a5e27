/*
 * Lists the sessions it is given, in the order given, and opens one on a click. The rest is
 * reached either through a separate view or, where there is none, by unfolding the list in place.
 * Each row finds out from the store whether its own session is at work.
 */
import { ChevronDown, ChevronRight } from 'lucide-react'
import { useState } from 'react'
import type { SessionMeta } from '../../../shared/session.ts'
import { useViewOpener } from '../../hooks/surfaces.ts'
import { useT } from '../../hooks/useT.ts'
import { sessionTimeAgo } from '../../lib/format/relativeTime.ts'
import { sessionMetaLine } from '../../lib/format/sessionMeta.ts'
import { leafName } from '../../lib/paths.ts'
import { useAppStore } from '../../store/appStore.ts'
import { showSession } from '../../store/conversation/showSession.ts'
import lanternNight from '../icons/lanternNight.svg'
import { Button } from '../ui/Button.tsx'
import { EmptyState } from '../ui/EmptyState.tsx'

/** So many show at first. */
const FEW = 6

export function RecentSessions({ sessions }: { sessions: readonly SessionMeta[] }) {
  const t = useT()
  // Undefined where no such view is offered, and the choice below rests on that.
  const openList = useViewOpener()('sessions')
  const [isWhole, setWhole] = useState(false)
  // Without a view of their own, the list unfolds here.
  const viewAll = openList ?? (sessions.length > FEW && !isWhole ? () => setWhole(true) : undefined)
  // With a view, the button shows for even one session. Without it, six sessions give no button,
  // and seven give one that disappears once the list is unfolded. The arrow tells the two apart:
  // to the side for leaving the page, down for unfolding.
  return (
    <section className="aurora-panel card" aria-label={t('home.recentSessions')}>
      <header className="card-head">
        <h2>{t('home.recentSessions')}</h2>
        {sessions.length > 0 && viewAll && (
          <Button variant="ghost" onClick={viewAll}>
            {t('home.viewAll')}
            {openList ? (
              <ChevronRight size={14} className="points" aria-hidden />
            ) : (
              <ChevronDown size={14} aria-hidden />
            )}
          </Button>
        )}
      </header>
      {sessions.length === 0 ? (
        <EmptyState
          icon={<img src={lanternNight} width={132} height={92} alt="" />}
          sub={t('home.noSessions')}
        />
      ) : (
        <ul>
          {(isWhole ? sessions : sessions.slice(0, FEW)).map((session) => (
            <li key={session.id}>
              <SessionRow session={session} />
            </li>
          ))}
        </ul>
      )}
    </section>
  )
}

function SessionRow({ session }: { session: SessionMeta }) {
  const language = useAppStore((s) => s.settings.language)
  // A run in progress is not enough: the session it belongs to must be this one. As the result is
  // a plain boolean, a row is drawn again for this only when its own state flips.
  const isAtWork = useAppStore((s) => s.runStartedAt !== null && s.session?.id === session.id)
  const { id, title, updatedAt, workspace } = session
  // A session without a title shows its id, so the row never has an empty name. The folder and its
  // separator are left out together.
  return (
    <button
      type="button"
      className="recent session-row"
      title={workspace}
      onClick={() => void showSession(id)}
    >
      <i className={isAtWork ? 'dot dot-live' : 'dot'} />
      <span dir="auto">{title || id}</span>
      <code dir="ltr">
        {workspace && (
          <>
            <bdi>{leafName(workspace)}</bdi> ·{' '}
          </>
        )}
        {sessionMetaLine(session)}
      </code>
      <time>{sessionTimeAgo(updatedAt, language)}</time>
    </button>
  )
}
