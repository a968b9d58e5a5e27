/*
 * Draws one card for each usable entry of a constant table, each a way to open, create or clone a
 * project. An entry that names a dialog is left out when the surfaces hook reports no such panel;
 * one without a dialog is drawn in any case. A click hands the current store to the entry's run,
 * so the table can sit outside the component and call no hook.
 */
import { FolderGit2, FolderOpen, FolderPlus, type LucideIcon } from 'lucide-react'
import { useSurfaces } from '../../hooks/surfaces.ts'
import { useT } from '../../hooks/useT.ts'
import { type AppStore, useAppStore } from '../../store/appStore.ts'
import type { DialogName } from '../../store/state/view.ts'

interface Start {
  title: string
  hint: string
  icon: LucideIcon
  /** Without it, there is no such way to begin. */
  opens?: DialogName
  /**
   * Its result is voided by the click handler, so a promise returned here is not awaited.
   */
  run: (store: AppStore) => unknown
}

const STARTS: readonly Start[] = [
  {
    title: 'welcome.open',
    hint: 'welcome.openDesc',
    icon: FolderOpen,
    run: (s) => s.openFolderDialog(),
  },
  {
    title: 'welcome.newProject',
    hint: 'welcome.newProjectDesc',
    icon: FolderPlus,
    opens: 'newProject',
    run: (s) => s.setNewProject(true),
  },
  {
    title: 'welcome.clone',
    hint: 'welcome.cloneDesc',
    icon: FolderGit2,
    opens: 'clone',
    run: (s) => s.setCloneOpen(true),
  },
]

/** The ways to a first folder. */
export function QuickStart() {
  const t = useT()
  const { panels } = useSurfaces()
  return (
    <div className="starts">
      {STARTS.filter(({ opens }) => !opens || panels[opens]).map(({ title, hint, icon: Icon, run }) => (
        <button
          key={title}
          type="button"
          className="aurora-panel start-card press"
          aria-label={t(title)}
          onClick={() => void run(useAppStore.getState())}
        >
          <Icon size={18} strokeWidth={1.7} aria-hidden />
          <strong>{t(title)}</strong>
          <span>{t(hint)}</span>
        </button>
      ))}
    </div>
  )
}
