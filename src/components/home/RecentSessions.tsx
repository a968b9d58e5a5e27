import { ChevronRight } from 'lucide-react'
import type { SessionMeta } from '../../../shared/session.ts'
import { useViewOpener } from '../../hooks/surfaces.ts'
import { useT } from '../../hooks/useT.ts'
import { sessionTimeAgo } from '../../lib/format/relativeTime.ts'
import { sessionMetaLine } from '../../lib/format/sessionMeta.ts'
import { useAppStore } from '../../store/appStore.ts'
import lanternNight from '../icons/lanternNight.svg'
import { Button } from '../ui/Button.tsx'
import { EmptyState } from '../ui/EmptyState.tsx'

export function RecentSessions({ sessions }: { sessions: readonly SessionMeta[] }) {
  const t = useT()
  const viewAll = useViewOpener()('sessions')
  return (
    <section className="aurora-panel card" aria-label={t('home.recentSessions')}>
      <header className="card-head">
        <h2>{t('home.recentSessions')}</h2>
        {sessions.length > 0 && viewAll && (
          <Button variant="ghost" onClick={viewAll}>
            {t('home.viewAll')}
            <ChevronRight size={14} className="points" aria-hidden />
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
          {sessions.map((session) => (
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
  const isAtWork = useAppStore((s) => s.running && s.session?.id === session.id)
  const openSession = useAppStore((s) => s.openSession)
  const { id, title, updatedAt } = session
  return (
    <button type="button" className="recent session-row" onClick={() => void openSession(id)}>
      <i className={isAtWork ? 'dot dot-live' : 'dot'} />
      <span dir="auto">{title || id}</span>
      <code dir="ltr">{sessionMetaLine(session)}</code>
      <time>{sessionTimeAgo(updatedAt, language)}</time>
    </button>
  )
}
