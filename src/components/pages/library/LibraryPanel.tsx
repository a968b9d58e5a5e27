import './texts.ts'
import { BookOpenText, FileText } from 'lucide-react'
import { useState } from 'react'
import { useT } from '../../../hooks/useT.ts'
import { useAppStore } from '../../../store/appStore.ts'
import { TabList, TabPanel } from '../kit/TabList.tsx'
import { WikiPage } from '../wiki/WikiPage.tsx'
import { EVERYTHING } from './kinds.ts'
import { LibraryFiles } from './LibraryFiles.tsx'

/** What the agent has made, and what it has written about the open folder. */
export function LibraryPanel({ initialTab = 'files' }: { initialTab?: 'files' | 'wiki' }) {
  const t = useT()
  const workspace = useAppStore((s) => s.workspace)
  const [tab, setTab] = useState(initialTab)
  const [wanted, setWanted] = useState(EVERYTHING)
  const tabs = [
    { value: 'files', icon: FileText, text: t('lib.tab.files') },
    { value: 'wiki', icon: BookOpenText, text: t('rail.wiki') },
  ] as const
  return (
    <div className="page">
      <TabList
        id="library"
        label={t('lib.tabs')}
        value={tab}
        onChange={setTab}
        tabs={tabs.map(({ value, icon: Icon, text }) => ({
          value,
          label: (
            <>
              <Icon size={14} aria-hidden />
              {text}
            </>
          ),
        }))}
      />
      <TabPanel id="library" value={tab}>
        {/* A wiki that is being written for one folder has nothing to say in another. */}
        {tab === 'files' ? (
          <LibraryFiles wanted={wanted} onWant={setWanted} />
        ) : (
          <WikiPage key={workspace} workspace={workspace} />
        )}
      </TabPanel>
    </div>
  )
}

/** The same, opened at the wiki. */
export const WikiPanel = () => <LibraryPanel initialTab="wiki" />
