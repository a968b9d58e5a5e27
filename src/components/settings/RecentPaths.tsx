/*
 * Lists the stored recent paths as buttons that open a workspace, with one more button that
 * empties the list. The list lives in the settings, so clearing it is an ordinary settings update,
 * after which the component renders its empty state.
 */
import { Folder, FolderClock, Trash2 } from 'lucide-react'
import { useT } from '../../hooks/useT.ts'
import { useAppStore } from '../../store/appStore.ts'
import { Button } from '../ui/Button.tsx'
import { EmptyState } from '../ui/EmptyState.tsx'

/** The workspaces that were open last. A click opens one behind the settings. */
export function RecentPaths() {
  const t = useT()
  const paths = useAppStore((s) => s.settings.recentPaths)
  // Taken once per render without subscribing: these are actions, and only the list above has to
  // cause a new render.
  const { openWorkspace, updateSettings } = useAppStore.getState()
  // Returning here also leaves out the clear button, which would have nothing to clear.
  if (paths.length === 0) {
    return (
      <EmptyState icon={<FolderClock size={20} aria-hidden />} title={t('settings.general.recent.empty')} />
    )
  }
  // Each path is its row's React key, so the list must hold no path twice.
  return (
    <>
      <ul className="recent-paths">
        {paths.map((path) => (
          <li key={path}>
            <button
              type="button"
              title={t('settings.general.recent.open')}
              onClick={() => void openWorkspace(path)}
            >
              <Folder size={14} aria-hidden />
              <code dir="ltr">{path}</code>
            </button>
          </li>
        ))}
      </ul>
      <Button variant="ghost" onClick={() => updateSettings({ recentPaths: [] })}>
        <Trash2 size={14} aria-hidden />
        {t('settings.general.recent.clear')}
      </Button>
    </>
  )
}
