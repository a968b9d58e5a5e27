/*
 * Lays out the home view from its sections. The sorted sessions are fetched once here and handed
 * to both the chart and the list, so the two agree on what is recent; the other sections read the
 * store themselves.
 */
import { APP_VERSION } from '../../../shared/base/version.ts'
import { useT } from '../../hooks/useT.ts'
import { SectionTitle } from '../ui/marks.tsx'
import { Glance } from './Glance.tsx'
import { Hero } from './Hero.tsx'
import { RecentProjects } from './RecentProjects.tsx'
import { RecentSessions } from './RecentSessions.tsx'
import { RunningNow } from './RunningNow.tsx'
import { TokenChart } from './TokenChart.tsx'
import { useRecentSessions } from './useRecentSessions.ts'

/** The first view: where the user stands, what goes on, and the way back to earlier work. */
export function HomePage() {
  const t = useT()
  const sessions = useRecentSessions()
  // The list runs from newest to oldest, so the chart takes the first six and turns them round: 7,
  // 6, 5, 4, 3, 2 is drawn as 2 to 7. The reversal works on a copy, and a missing token count
  // becomes 0.
  return (
    <section className="home" aria-label={t('rail.home')}>
      <div className="home-page">
        <Hero />
        <section className="glance" aria-label={t('home.system')}>
          <SectionTitle title={t('home.system')} />
          <Glance />
          <TokenChart
            values={sessions
              .slice(0, 6)
              .map((session) => session.totalTokens || 0)
              .reverse()}
          />
        </section>
        <RunningNow />
        <div className="home-recent">
          <RecentSessions sessions={sessions} />
          <RecentProjects />
        </div>
        <footer className="home-foot">
          <span className="chip" dir="ltr">
            VAVEDI v{APP_VERSION}
          </span>
          {t('home.footerHint')}
        </footer>
      </div>
    </section>
  )
}
