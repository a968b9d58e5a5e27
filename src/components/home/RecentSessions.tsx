import { ChevronRight } from 'lucide-react'
import type { SessionMeta } from '../../../shared/session.ts'
import { useT } from '../../i18n/hooks.ts'
import { sessionTimeAgo } from '../../lib/format/relativeTime.ts'
import { useAppStore } from '../../store/appStore.ts'
import lanternNight from '../icons/lanternNight.svg'
import { useViewOpener } from '../shell/surfaces.ts'
import { Button } from '../ui/Button.tsx'

export function RecentSessions({ sessions }: { sessions: readonly SessionMeta[] }) {
  const t = useT()
  const viewAll = useViewOpener()('sessions')
  return (
    <section className="card" aria-label={t('home.recentSessions')}>
      <header className="card-head">
        <h2>{t('home.recentSessions')}</h2>
        {sessions.length > 0 && viewAll && (
          <Button variant="ghost" onClick={viewAll}>
            {t('home.viewAll')}
            <ChevronRight size={14} aria-hidden />
          </Button>
        )}
      </header>
      {sessions.length === 0 ? (
        <div className="card-empty">
          <img src={lanternNight} width={132} height={92} alt="" />
          {t('home.noSessions')}
        </div>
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
  const running = useAppStore((s) => s.running)
  const openSession = useAppStore((s) => s.openSession)
  const { id, title, updatedAt } = session
  return (
    <button type="button" className="session-row" onClick={() => void openSession(id)}>
      <i className={running ? 'dot dot-live' : 'dot'} />
      <span className="session-title" dir="auto">
        {title || id}
      </span>
      <span className="session-meta" dir="ltr">
        {sessionMetaLine(session)}
      </span>
      <time>{sessionTimeAgo(updatedAt, language)}</time>
    </button>
  )
}

export function sessionMetaLine({ model, messageCount, totalTokens, totalCostUsd }: SessionMeta): string {
  const cost = totalCostUsd > 0 ? ` · $${totalCostUsd.toFixed(3)}` : ''
  return `${model || '—'} · ${messageCount} msg · ${Math.round(totalTokens / 1000)}k tok${cost}`
}
