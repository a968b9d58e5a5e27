/*
 * Puts the views of the group "more" behind one rail button, with a few fixed commands below them.
 * The views come from the surfaces of the window, and the store's rail value tells which one is
 * lit. A click on an item goes through the view opener, while the commands are drawn and run by
 * CommandItem.
 */
import { LayoutGrid } from 'lucide-react'
import type { CommandId } from '../../../commands/table.ts'
import { useSurfaces, useViewOpener } from '../../../hooks/surfaces.ts'
import { useT, useText } from '../../../hooks/useT.ts'
import { useAppStore } from '../../../store/appStore.ts'
import { CommandItem } from '../../ui/CommandItem.tsx'
import { Menu, MenuItem } from '../../ui/Menu.tsx'
import { RailButton } from './RailButton.tsx'

/**
 * These are ids from the command table, shown in this order. They do not count when it is decided
 * whether the menu exists.
 */
const UTILITIES: readonly CommandId[] = ['shortcuts', 'openPrivacy', 'view:workspace']

/** The views that the rail has no room for, in a menu below their button. */
export function MoreViews() {
  const t = useT()
  const text = useText()
  // Views of the group "primary" have their own buttons in NavRail, so they are left out here.
  const views = useSurfaces().views.filter(({ group }) => group === 'more')
  // It lights two things: with "usage" chosen, both that item and the button of the closed menu
  // are active, so the rail still shows where the user is.
  const rail = useAppStore((s) => s.rail)
  const viewOpener = useViewOpener()
  // Without such views the button goes away, and the utilities in its menu go with it.
  if (views.length === 0) return null
  return (
    <Menu
      label={t('rail.more.title')}
      className="more-menu"
      button={(isOpen, toggle) => (
        <RailButton
          label={t('rail.more')}
          active={views.some(({ view }) => view === rail)}
          expanded={isOpen}
          onClick={toggle}
        >
          <LayoutGrid size={18} strokeWidth={1.7} aria-hidden />
        </RailButton>
      )}
    >
      <div className="more-grid">
        {views.map(({ view, no, label, icon: Icon }) => (
          <MenuItem
            key={view}
            testId={`rail-more-${view}`}
            active={view === rail}
            icon={<Icon size={14} />}
            onClick={viewOpener(view)}
          >
            <span title={text(label)}>{text(label)}</span>
            <b>{no}</b>
          </MenuItem>
        ))}
      </div>
      <div className="set-card-tt">{t('rail.more.utilities')}</div>
      {UTILITIES.map((id) => (
        <CommandItem key={id} id={id} />
      ))}
    </Menu>
  )
}
