import { X } from 'lucide-react'
import type { MouseEvent } from 'react'
import { useT } from '../../hooks/useT.ts'
import { leafName } from '../../lib/paths.ts'
import { useAppStore } from '../../store/appStore.ts'
import { editorFileIcon, FileIcon } from '../icons/FileIcon.tsx'
import { classes } from '../ui/classes.ts'
import type { TabMenuPlace } from './TabMenu.tsx'

interface TabProps {
  path: string
  isActive: boolean
  /** By the Tab key, which stops once in the whole strip. */
  isReachable: boolean
  onMenu: (place: TabMenuPlace) => void
}

export function Tab({ path, isActive, isReachable, onMenu }: TabProps) {
  const t = useT()
  const isChanged = useAppStore((s) => s.tabs.some((tab) => tab.path === path && tab.dirty))
  const { setActiveTab, closeTab } = useAppStore.getState()
  const name = leafName(path)

  function openMenu(event: MouseEvent): void {
    event.preventDefault()
    onMenu({ path, x: event.clientX, y: event.clientY })
  }
  return (
    <div className={classes('file-tab', isActive && 'is-active')} role="presentation">
      <button
        type="button"
        role="tab"
        data-tab={path}
        title={path}
        aria-selected={isActive}
        aria-keyshortcuts="Delete"
        tabIndex={isReachable ? 0 : -1}
        onClick={() => setActiveTab(path)}
        // The middle button would begin to scroll the strip.
        onMouseDown={(event) => event.button === 1 && event.preventDefault()}
        onContextMenu={openMenu}
        onAuxClick={(event) => event.button === 1 && closeTab(path)}
      >
        <FileIcon name={name} look={editorFileIcon} />
        <bdi>{name}</bdi>
        {isChanged && (
          <span className="dot dot-warn" role="img" title={t('ed.dirty')} aria-label={t('ed.dirty')} />
        )}
      </button>
      <button
        type="button"
        className="ibtn"
        // For the pointer. A list of tabs may hold nothing but tabs, and each of them says that Delete closes it.
        aria-hidden
        tabIndex={-1}
        title={t('diff.close')}
        onClick={() => closeTab(path)}
      >
        <X size={12} aria-hidden />
      </button>
    </div>
  )
}
