/*
 * Draws the menu of a tab at the pointer, kept inside the window. It takes the focus when it opens
 * and gives it back when it goes. A click on an item runs the item's action first and then bubbles
 * to the menu, which closes itself.
 */
import { Files, X } from 'lucide-react'
import { useEffect, useRef } from 'react'
import { useText } from '../../hooks/useT.ts'
import { useKeyLayer } from '../../lib/keyLayers.ts'
import { leafName } from '../../lib/paths.ts'
import { useAppStore } from '../../store/appStore.ts'
import { moveByArrow } from '../ui/arrowKeys.ts'
import { MenuItem } from '../ui/Menu.tsx'

export interface TabMenuPlace {
  path: string
  /** Where the pointer was. */
  x: number
  y: number
}

/** Room that the menu needs to its end and below. */
const ROOM = { x: 190, y: 110 }

/** What can be done with a tab. It closes with a choice, Escape and a press elsewhere. */
export function TabMenu({ path, x, y, onClose }: TabMenuPlace & { onClose: () => void }) {
  const text = useText()
  const menu = useRef<HTMLDivElement>(null)
  useKeyLayer(true, ({ key }) => {
    if (key !== 'Escape') return undefined
    onClose()
    return 'take'
  })
  // Runs again if onClose changes, which would throw the focus back and forth; the caller has to
  // pass a stable function.
  useEffect(() => {
    const press = ({ target }: Event) => {
      if (!(target instanceof Node && menu.current?.contains(target))) onClose()
    }
    addEventListener('pointerdown', press)
    // Noted before the focus moves into the menu, or the menu's own button would be remembered.
    const before = document.activeElement
    menu.current?.querySelector('button')?.focus()
    return () => {
      removeEventListener('pointerdown', press)
      // The element may have gone meanwhile, for instance with the tab that was closed.
      if (before instanceof HTMLElement && before.isConnected) before.focus()
    }
  }, [onClose])

  const { closeTab } = useAppStore.getState()
  const others = useAppStore((s) => s.tabs.length > 1)
  function closeOthers(): void {
    // The list is fetched at the click, and its tabs are closed one by one.
    for (const tab of useAppStore.getState().tabs) if (tab.path !== path) closeTab(tab.path)
  }
  return (
    <div
      ref={menu}
      role="menu"
      tabIndex={-1}
      aria-label={leafName(path)}
      className="float menu tab-menu"
      style={{ left: inside(x, innerWidth - ROOM.x), top: inside(y, innerHeight - ROOM.y) }}
      onKeyDown={(event) => moveByArrow(event)}
      onClick={onClose}
    >
      <MenuItem icon={<X size={14} aria-hidden />} onClick={() => closeTab(path)}>
        {text('palette.closeTab')}
      </MenuItem>
      <MenuItem icon={<Files size={14} aria-hidden />} onClick={others ? closeOthers : undefined}>
        {text('tab.closeOthers')}
      </MenuItem>
    </div>
  )
}

/**
 * The start edge wins over the end: in a window 1000 wide, a press at 950 gives min(950, 810) =
 * 810, while in one 150 wide the end is -40 and the result is 4.
 */
const inside = (place: number, end: number): number => Math.max(4, Math.min(place, end))
