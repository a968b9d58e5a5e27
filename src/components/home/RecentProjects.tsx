/*
 * Lists the folders kept in the settings and opens one on a click. Without any, it offers the
 * folder dialog instead, so the card is not a dead end on a first start.
 */
import { useT } from '../../hooks/useT.ts'
import { leafName } from '../../lib/paths.ts'
import { useAppStore } from '../../store/appStore.ts'
import { PlusIcon, WorkspaceIcon } from '../icons/index.tsx'
import { Button } from '../ui/Button.tsx'
import { EmptyState } from '../ui/EmptyState.tsx'

export function RecentProjects() {
  const t = useT()
  const paths = useAppStore((s) => s.settings.recentPaths)
  const { openWorkspace, openFolderDialog } = useAppStore.getState()
  // The first six are shown in the order in which the settings hold them; nothing is sorted here.
  // The path is the key of its row, so it must not occur twice. The name is its last part, with
  // the whole path beside it to tell folders of the same name apart.
  return (
    <section className="aurora-panel card" aria-label={t('home.recentProjects')}>
      <header className="card-head">
        <h2>{t('home.recentProjects')}</h2>
      </header>
      {paths.length === 0 ? (
        <EmptyState icon={<WorkspaceIcon size={26} strokeWidth={1.2} />} sub={t('home.noProjects')}>
          <Button onClick={() => void openFolderDialog()}>
            <PlusIcon />
            {t('home.openProject')}
          </Button>
        </EmptyState>
      ) : (
        <ul>
          {paths.slice(0, 6).map((path) => (
            <li key={path}>
              <button type="button" className="recent" title={path} onClick={() => void openWorkspace(path)}>
                <WorkspaceIcon size={18} />
                <span dir="auto">{leafName(path)}</span>
                <code dir="ltr">{path}</code>
              </button>
            </li>
          ))}
        </ul>
      )}
    </section>
  )
}
