/*
 * Shows the settings dialog while the store says it is open, with a search box, the postures, two
 * section pickers and one page. The store holds the open state and the section, so other screens
 * can steer both; the query is local. A query with more than blanks replaces the page by its hits,
 * and choosing a hit or a section empties the query so that the page shows again.
 */
import './texts.ts'
import { useEffect, useRef, useState } from 'react'
import { useT, useText } from '../../hooks/useT.ts'
import { useKeyLayer } from '../../lib/keyLayers.ts'
import { isTyping } from '../../lib/typing.ts'
import { useWindowEvent } from '../../lib/windowEvents.ts'
import { useAppStore } from '../../store/appStore.ts'
import { SearchField } from '../pages/kit/SearchField.tsx'
import { Modal } from '../ui/Modal.tsx'
import { PostureStrip } from './PostureStrip.tsx'
import { SectionList } from './SectionList.tsx'
import { SectionStrip } from './SectionStrip.tsx'
import { SearchResults } from './search/SearchResults.tsx'
import { searchSettings } from './search/search.ts'
import { resolveSettingsSection } from './sections.tsx'

/** Where every setting is. Any screen opens it at a section, through the store. */
export const SettingsModal = () => useAppStore((s) => s.settingsOpen) && <SettingsDialog />

/**
 * Mounted only while the settings are open, so each opening starts with an empty query and a new
 * focus timer.
 */
function SettingsDialog() {
  const t = useT()
  const text = useText()
  const section = resolveSettingsSection(useAppStore((s) => s.settingsSection))
  const [query, setQuery] = useState('')
  const box = useFocusOnOpening()
  const content = useRef<HTMLDivElement>(null)
  const hits = searchSettings(query)

  // Both pickers, the search hits and Enter end here. The query has to be emptied too, or the
  // results would go on covering the chosen page.
  const select = (id: string) => {
    setQuery('')
    useAppStore.getState().setSettings(true, id)
  }

  // The layer is active only while there is a query, so the first Escape empties the box and the
  // next one closes the dialog. Blanks alone count as a query here, although the page is on show
  // then.
  useKeyLayer(query !== '', ({ key }) => {
    if (key !== 'Escape') return undefined
    setQuery('')
    return 'take'
  })
  useWindowEvent('varova:open-settings', (asked) => {
    setQuery('')
    const cards = content.current?.querySelectorAll<HTMLElement>('[data-card]') ?? []
    // Comparing the dataset, rather than building a selector from the section, means that its
    // characters need no escaping.
    const card = [...cards].find(({ dataset }) => dataset.card === asked?.section)
    card?.scrollIntoView({ block: 'start' })
  })

  return (
    <Modal
      open
      onClose={close}
      width={1120}
      ariaLabel={t('settings.title')}
      title={
        <div className="settings-title">
          <span>{t('settings.title')}</span>
          <span className="settings-about">{text(section.description)}</span>
          <SearchField
            ref={box}
            value={query}
            onChange={setQuery}
            label={t('settings.search')}
            autoComplete="off"
            onKeyDown={(event) => {
              event.stopPropagation()
              const [first] = hits
              // Enter that ends an input method's composition only confirms the word. Without a
              // hit there is no first entry, and nothing happens.
              if (event.key === 'Enter' && !event.nativeEvent.isComposing && first) select(first.section)
            }}
          />
        </div>
      }
    >
      <PostureStrip />
      <div className="settings">
        <SectionList active={section} onSelect={select} />
        <SectionStrip active={section} onSelect={select} />
        <div className="settings-content" aria-live="polite" ref={content}>
          {query.trim() ? (
            <div className="settings-scroll" key="search">
              <SearchResults hits={hits} query={query} onSelect={select} />
            </div>
          ) : (
            // Each page begins at its top.
            <div className="settings-scroll" key={section.id}>
              <section.page />
            </div>
          )}
        </div>
      </div>
    </Modal>
  )
}

/**
 * Milliseconds between mounting and taking the focus; the dialog's test advances its clock by the
 * same 40.
 */
const FOCUS_MS = 40

/** For the search box. Whoever has begun to type elsewhere in the dialog keeps the focus. */
function useFocusOnOpening() {
  const box = useRef<HTMLInputElement>(null)
  useEffect(() => {
    const timer = setTimeout(() => {
      const active = document.activeElement
      // Only typing inside this dialog counts as busy. A text field behind it that still has the
      // focus gives it up to the search box.
      const isBusy = isTyping(active) && box.current?.closest('.modal')?.contains(active)
      if (!isBusy) box.current?.focus()
    }, FOCUS_MS)
    // Closing within the delay must not leave a timer that acts on a dialog already gone.
    return () => clearTimeout(timer)
  }, [])
  return box
}

function close(): void {
  // A text counts when its field is left, and this is leaving it.
  if (document.activeElement instanceof HTMLElement) document.activeElement.blur()
  // Has to follow the blur: this unmounts the dialog, and the fields' blur handlers, which settle
  // typed text, go with it.
  useAppStore.getState().setSettings(false)
}
