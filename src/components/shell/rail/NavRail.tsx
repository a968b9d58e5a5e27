/*
 * Draws the column of buttons that choose what the window shows, leaving out those whose surface
 * is absent. View buttons change the store's rail value through openView. Files and search only
 * send a window event, which some other component has to hear. Preview, terminal and settings are
 * switched through store actions, and the first two light up from the store's flags.
 */
import { FolderTree, Search, Settings } from 'lucide-react'
import { useSurfaces, type View } from '../../../hooks/surfaces.ts'
import { useT, useText } from '../../../hooks/useT.ts'
import { sendWindowEvent } from '../../../lib/windowEvents.ts'
import { useAppStore } from '../../../store/appStore.ts'
import { PreviewIcon, TerminalIcon } from '../../icons/index.tsx'
import { MoreViews } from './MoreViews.tsx'
import { RailButton } from './RailButton.tsx'

/** The way to every view and tool. It runs from left to right in both languages. */
export function NavRail() {
  const t = useT()
  const { views, panels } = useSurfaces()
  // The search button sends an event and opens no view itself, yet it is offered only where a
  // search view exists.
  const hasSearch = views.some(({ view }) => view === 'search')
  const previewOpen = useAppStore((s) => s.previewOpen)
  const terminalOpen = useAppStore((s) => s.terminalOpen)
  // Actions are taken without subscribing, so they cause no redraw; this relies on the store
  // keeping the same functions.
  const { togglePreview, toggleTerminal, setSettings } = useAppStore.getState()
  // Settings are not taken out here because they do not count as a place: one view with settings
  // gives no rail, while one view with a preview gives two places and so a rail.
  const { files, preview, terminal } = panels
  // With one place to be, there is no way to choose.
  if ([...views, files, preview, terminal].filter(Boolean).length < 2) return null
  return (
    <nav className="rail" aria-label={t('app.name')}>
      {views.map((view) => view.group === 'primary' && <ViewButton key={view.view} {...view} />)}
      {panels.files && (
        <RailButton label={t('rail.files')} onClick={() => sendWindowEvent('varova:toggle-files')}>
          <FolderTree size={18} strokeWidth={1.7} aria-hidden />
        </RailButton>
      )}
      <MoreViews />
      <span className="spacer" />
      {hasSearch && (
        <RailButton label={t('rail.search')} onClick={() => sendWindowEvent('varova:open-search')}>
          <Search size={17} strokeWidth={1.7} aria-hidden />
        </RailButton>
      )}
      {panels.preview && (
        <RailButton
          label={t('rail.preview')}
          active={previewOpen}
          marked={previewOpen}
          onClick={togglePreview}
        >
          <PreviewIcon size={18} />
        </RailButton>
      )}
      {panels.terminal && (
        <RailButton
          label={t('rail.terminal')}
          active={terminalOpen}
          marked={terminalOpen}
          onClick={() => void toggleTerminal()}
        >
          <TerminalIcon size={18} />
        </RailButton>
      )}
      {panels.settings && (
        <RailButton label={t('rail.settings')} onClick={() => setSettings(true)}>
          <Settings size={18} strokeWidth={1.7} aria-hidden />
        </RailButton>
      )}
    </nav>
  )
}

/**
 * The button of one primary view. When the pointer or the focus reaches it, page.load is called if
 * the page has one, so that a page fetched on demand can be there before the click.
 */
function ViewButton({ view, no, label, icon: Icon, page }: View) {
  const text = useText()
  const openView = useAppStore((s) => s.openView)
  // The editor lights the workspace button: with rail at "editor", "workspace" is active too.
  const active = useAppStore(({ rail }) => rail === view || (view === 'workspace' && rail === 'editor'))
  // The selector gives a boolean, so the button redraws when the list of changed files becomes
  // empty or stops being so, not for each file. For views other than git it stays false.
  const changed = useAppStore((s) => view === 'git' && Boolean(s.git?.changed.length))
  return (
    <RailButton
      label={text(label)}
      no={no}
      active={active}
      current={active}
      marked={changed}
      onNear={page.load}
      onClick={() => openView(view)}
    >
      <Icon size={18} strokeWidth={active ? 2 : 1.7} />
    </RailButton>
  )
}
