/*
 * Puts three views of the recorded behaviour behind tabs and keeps the state that has to outlive
 * them. The chosen run, the intent and the loaded replay live here, above the panels, because a
 * view is unmounted when another tab is opened. Replay and Compass read the same run, while
 * Autopsy loads its own data.
 */
import { useState } from 'react'
import { useText } from '../../../hooks/useT.ts'
import { useAppStore } from '../../../store/appStore.ts'
import { lazySurface } from '../../ui/lazySurface.tsx'
import { PanelHeader } from '../kit/PanelHeader.tsx'
import { TabList, TabPanel } from '../kit/TabList.tsx'
import { Autopsy } from './Autopsy.tsx'
import { Replay } from './Replay.tsx'
import { TABS, type Tab, TEXTS } from './texts.ts'
import { useReplay } from './useReplay.ts'

/** Brings the descriptions of all tools along. */
const Compass = lazySurface(async () => (await import('./Compass.tsx')).Compass)

/** Why it did what it did, as far as that is on record: step by step, by what it has learned, and by its tools. */
export function SignaturePage() {
  const text = useText()
  const [tab, setTab] = useState<Tab>('trajectory')
  const [chosen, setChosen] = useState('')
  const [intent, setIntent] = useState('')
  // Takes the first of these that is not empty: the user's choice, the open session, the first one
  // listed. Since || passes over an empty string as well, the initial value of chosen means that
  // the page follows the open session.
  const id = useAppStore((s) => chosen || s.session?.id || s.sessions[0]?.id || '')
  // Called whatever the tab, since hooks must run in the same order in every render.
  const run = useReplay(id)
  return (
    <div className="page">
      <PanelHeader
        eyebrow={text(TEXTS.eyebrow)}
        title={text(TEXTS.title)}
        description={text(TEXTS.description)}
        toolbar={<Glyph />}
      />
      <TabList
        id="signature"
        value={tab}
        tabs={TABS.map(({ value, label }) => ({ value, label: text(label) }))}
        onChange={setTab}
        label={text(TEXTS.tabs)}
      />
      <TabPanel id="signature" value={tab}>
        {tab === 'trajectory' && <Replay id={id} run={run} onChoose={setChosen} />}
        {tab === 'autopsy' && <Autopsy />}
        {tab === 'compass' && <Compass intent={intent} onIntent={setIntent} run={run} />}
      </TabPanel>
    </div>
  )
}

/**
 * Mere decoration, so it is hidden from screen readers.
 */
const Glyph = () => (
  <svg className="signature-glyph" viewBox="0 0 96 32" aria-hidden>
    <path d="M2 24 L22 10 L48 22 L74 8 L94 16" />
    <circle cx="22" cy="10" r="4" />
    <circle cx="48" cy="22" r="4" />
    <circle cx="74" cy="8" r="4" className="is-now" />
  </svg>
)
