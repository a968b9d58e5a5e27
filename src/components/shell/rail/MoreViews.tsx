import { Keyboard, LayoutGrid, type LucideIcon, ShieldCheck } from 'lucide-react'
import { type ReactNode, useState } from 'react'
import { useT } from '../../../i18n/hooks.ts'
import { useKeyLayer } from '../../../lib/keyLayers.ts'
import { useAppStore } from '../../../store/appStore.ts'
import { WorkspaceIcon } from '../../icons/index.tsx'
import { classes } from '../../ui/classes.ts'
import { useSurfaces, useViewOpener } from '../surfaces.ts'
import { RailButton } from './RailButton.tsx'

/** The views that the rail has no room for, in a menu below their button. */
export function MoreViews() {
  const t = useT()
  const views = useSurfaces().views.filter((view) => view.group === 'more')
  const active = useAppStore((s) => views.some(({ view }) => view === s.rail))
  const [open, setOpen] = useState(false)
  const close = () => setOpen(false)
  useKeyLayer(open, ({ key }) => {
    if (key !== 'Escape') return undefined
    close()
    return 'take'
  })
  if (views.length === 0) return null
  return (
    <div className="more">
      <RailButton label={t('rail.more')} active={active} expanded={open} onClick={() => setOpen(!open)}>
        <LayoutGrid size={18} strokeWidth={1.7} aria-hidden />
      </RailButton>
      {open && (
        <>
          {/* biome-ignore lint/a11y/noStaticElementInteractions: a shortcut for the mouse; the keys have Escape */}
          <div className="more-catch" role="presentation" onClick={close} />
          {/* Every item closes the menu, once it has done its own work. */}
          {/* biome-ignore lint/a11y/useKeyWithClickEvents: a key pressed on an item arrives as a click */}
          <div
            role="menu"
            tabIndex={-1}
            aria-label={t('rail.more.title')}
            className="more-menu"
            onClick={close}
          >
            <Menu />
          </div>
        </>
      )}
    </div>
  )
}

function Menu() {
  const t = useT()
  const { views, panels } = useSurfaces()
  const rail = useAppStore((s) => s.rail)
  const viewOpener = useViewOpener()
  const { setShortcuts, setSettings } = useAppStore.getState()
  const icon = (Icon: LucideIcon) => <Icon size={14} strokeWidth={1.7} aria-hidden />
  return (
    <>
      <div className="more-head">
        <LayoutGrid size={14} aria-hidden />
        {t('rail.more.title')}
      </div>
      <div className="more-grid">
        {views
          .filter(({ group }) => group === 'more')
          .map(({ view, no, label, icon: Icon }) => (
            <Item
              key={view}
              id={`rail-more-${view}`}
              active={view === rail}
              icon={<Icon size={14} />}
              label={t(label)}
              no={no}
              onClick={viewOpener(view)}
            />
          ))}
      </div>
      <div className="more-caption">{t('rail.more.utilities')}</div>
      <div className="more-grid">
        {panels.shortcuts && (
          <Item icon={icon(Keyboard)} label={t('rail.shortcuts')} onClick={() => setShortcuts(true)} />
        )}
        {panels.settings && (
          <Item
            icon={icon(ShieldCheck)}
            label={t('set.group.privacy')}
            onClick={() => setSettings(true, 'security')}
          />
        )}
        <Item
          icon={<WorkspaceIcon size={14} />}
          label={t('rail.workspace')}
          onClick={viewOpener('workspace')}
        />
      </div>
    </>
  )
}

interface ItemProps {
  icon: ReactNode
  label: string
  no?: string
  id?: string
  active?: boolean
  /** Without one, there is no such item. */
  onClick: (() => void) | undefined
}

function Item({ icon, label, no, id, active, onClick }: ItemProps) {
  if (!onClick) return null
  return (
    <button
      type="button"
      role="menuitem"
      className={classes('more-item', active && 'is-on')}
      data-testid={id}
      title={label}
      onClick={onClick}
    >
      {icon}
      <span>{label}</span>
      {no && <b>{no}</b>}
    </button>
  )
}
