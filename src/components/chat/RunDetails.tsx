import { useT } from '../../hooks/useT.ts'
import { useAppStore } from '../../store/appStore.ts'
import { SectionTitle } from '../ui/marks.tsx'
import { GoalBanner } from './docks/GoalBanner.tsx'
import { SessionTimeline } from './docks/SessionTimeline.tsx'
import { SkillsSection } from './docks/SkillsSection.tsx'

/** What the conversation is about beyond its words. During a run it shows by itself, else when it is asked for. */
export function RunDetails() {
  const t = useT()
  const running = useAppStore((s) => s.running)
  const isOpen = useAppStore((s) => s.skillsOpen)
  if (!running && !isOpen) return null
  return (
    <section className={running ? 'run-details is-running' : 'run-details'} aria-label={t('chat.runDetails')}>
      {!running && <SectionTitle no="01" title={t('chat.runDetails')} />}
      <GoalBanner />
      <SessionTimeline />
      {!running && <SkillsSection />}
    </section>
  )
}
