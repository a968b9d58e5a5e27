/*
 * Draws the row of tabs with its scroll buttons and the menu of a tab, and handles the keys for
 * all tabs in one place. The store holds which tab is active; the strip only asks it to switch or
 * close and is then drawn with the new state. The focus follows by looking up the selected tab in
 * the document, so the attributes that a tab carries are part of how this works.
 */
import { ArrowLeft, ChevronLeft, ChevronRight } from 'lucide-react'
import { type KeyboardEvent, useCallback, useEffect, useRef, useState } from 'react'
import { useViewOpener } from '../../hooks/surfaces.ts'
import { useT } from '../../hooks/useT.ts'
import { useAppStore } from '../../store/appStore.ts'
import { moveByArrow } from '../ui/arrowKeys.ts'
import { Button, IconButton } from '../ui/Button.tsx'
import { Tab } from './Tab.tsx'
import { TabMenu, type TabMenuPlace } from './TabMenu.tsx'
import { useOverflow } from './useOverflow.ts'

interface TabStripProps {
  paths: readonly string[]
  /** Null while none of them is on show. */
  active: string | null
}

export function TabStrip({ paths, active }: TabStripProps) {
  const t = useT()
  const toWorkspace = useViewOpener()('workspace')
  const list = useRef<HTMLDivElement>(null)
  const { before, after, scroll } = useOverflow(list, paths.length)
  const [menu, setMenu] = useState<TabMenuPlace | null>(null)
  // Kept the same across drawings, because the menu moves the focus each time it is handed another
  // function.
  const closeMenu = useCallback(() => setMenu(null), [])
  // With none on show, the first one is the way in.
  const reachable = active ?? paths[0]

  // Brings a newly active tab into view, however it became active. The tab's parent is scrolled
  // to, so that the close button beside it shows as well; "nearest" leaves a tab alone that is
  // already in full view.
  useEffect(() => {
    if (active)
      activeTabIn(list.current)?.parentElement?.scrollIntoView({ block: 'nearest', inline: 'nearest' })
  }, [active])

  // The editor takes the focus with every other text. Whoever goes through the tabs by keys stays among them.
  const stayHere = () => requestAnimationFrame(() => activeTabIn(list.current)?.focus())
  // Arrow keys switch to the tab they reach, and Delete closes the focused one. Any other key
  // returns before the focus is touched.
  function press(event: KeyboardEvent<HTMLElement>): void {
    const { setActiveTab, closeTab } = useAppStore.getState()
    // The path that the focused tab carries. A key pressed on anything without one is left alone.
    const focused = event.target instanceof HTMLElement && event.target.dataset.tab
    if (!focused) return
    const next = moveByArrow(event, { among: '[role="tab"]' })?.dataset.tab
    // Closes the tab that has the focus, which need not be the active one: when none is active,
    // the first tab can still be reached.
    if (event.key === 'Delete') closeTab(focused)
    else if (next) setActiveTab(next)
    else return
    // Asks for the next frame, when the new selection is drawn; looked up right now, the tab would
    // still be the old one.
    stayHere()
  }

  return (
    <div className="tab-strip">
      {toWorkspace && (
        <Button variant="ghost" title={t('ed.back')} onClick={toWorkspace}>
          <ArrowLeft size={13} className="points" aria-hidden />
          <span>{t('ed.back')}</span>
        </Button>
      )}
      <div className="tab-scroll">
        <div ref={list} className="tab-list" role="tablist" aria-label={t('ed.tabs')} onKeyDown={press}>
          {paths.map((path) => (
            <Tab
              key={path}
              path={path}
              isActive={path === active}
              isReachable={path === reachable}
              onMenu={setMenu}
            />
          ))}
        </div>
        {before && (
          <IconButton
            aria-label={t('ed.scrollStart')}
            title={t('ed.scrollStart')}
            onClick={() => scroll('start')}
          >
            <ChevronLeft size={14} className="points" aria-hidden />
          </IconButton>
        )}
        {after && (
          <IconButton
            className="at-end"
            aria-label={t('ed.scrollEnd')}
            title={t('ed.scrollEnd')}
            onClick={() => scroll('end')}
          >
            <ChevronRight size={14} className="points" aria-hidden />
          </IconButton>
        )}
      </div>
      {menu && <TabMenu {...menu} onClose={closeMenu} />}
    </div>
  )
}

/**
 * Finds nothing while no tab is selected, and callers then do nothing.
 */
const activeTabIn = (list: HTMLElement | null) =>
  list?.querySelector<HTMLElement>('[role="tab"][aria-selected="true"]')
