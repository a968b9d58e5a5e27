/*
 * Shows the conversations and the schedule as two tabs of one page, with one panel mounted at a
 * time. The chosen tab is local state, but the store can ask for the schedule through
 * `scheduledOpen`, both before the page is mounted and while it is shown.
 */
import './texts.ts'
import { CalendarClock } from 'lucide-react'
import { type ReactNode, useEffect, useState } from 'react'
import { useT } from '../../../hooks/useT.ts'
import { useAppStore } from '../../../store/appStore.ts'
import { PagesIcon } from '../../icons/index.tsx'
import { lazySurface } from '../../ui/lazySurface.tsx'
import { TabList, TabPanel } from '../kit/TabList.tsx'
import { SessionsPanel } from './SessionsPanel.tsx'

/**
 * The dynamic import keeps the schedule out of the modules that this page loads at the start.
 */
const SchedulePage = lazySurface<{ embedded?: boolean }>(
  async () => (await import('../schedule/SchedulePage.tsx')).SchedulePage,
)

/** What was done, and what will be done by itself. */
export function SessionsPage() {
  const t = useT()
  const scheduledOpen = useAppStore((s) => s.scheduledOpen)
  const setScheduled = useAppStore((s) => s.setScheduled)
  // Starting on the right tab avoids a first render of the conversations when the schedule was
  // asked for.
  const [tab, setTab] = useState<'sessions' | 'schedule'>(scheduledOpen ? 'schedule' : 'sessions')
  useEffect(() => {
    // The flag is a request that is used up: it picks the tab and is then cleared. If it stayed
    // true, asking again would change nothing and this effect would not run.
    if (!scheduledOpen) return
    setTab('schedule')
    setScheduled(false)
  }, [scheduledOpen, setScheduled])
  const tabs = [
    { value: 'sessions', label: <TabLabel icon={<PagesIcon size={14} />} text={t('sess.tabSessions')} /> },
    {
      value: 'schedule',
      label: <TabLabel icon={<CalendarClock size={14} aria-hidden />} text={t('sess.tabSchedule')} />,
    },
  ] as const
  return (
    <div className="page sessions-page">
      <TabList id="sessions" label={t('sess.title')} value={tab} tabs={tabs} onChange={setTab} />
      <TabPanel id="sessions" value={tab}>
        {tab === 'sessions' ? <SessionsPanel /> : <SchedulePage embedded />}
      </TabPanel>
    </div>
  )
}

const TabLabel = ({ icon, text }: { icon: ReactNode; text: string }) => (
  <>
    {icon}
    {text}
  </>
)
