/*
 * Stands in for the page while there is no git status, and offers to make a repository in the open
 * folder. Without a folder the button is off and a line says why.
 */
import { useSurfaces } from '../../hooks/surfaces.ts'
import { useT } from '../../hooks/useT.ts'
import { MOD_KEY } from '../../lib/platform.ts'
import { useAppStore } from '../../store/appStore.ts'
import { ask } from '../../store/bridge.ts'
import { BranchIcon } from '../icons/index.tsx'
import { Button } from '../ui/Button.tsx'
import { EmptyState } from '../ui/EmptyState.tsx'
import { useGitActions } from './useGitActions.ts'

/** A folder without git, and the way to have it. */
export function NoRepository() {
  const t = useT()
  const workspace = useAppStore((s) => s.workspace)
  const loadGit = useAppStore((s) => s.loadGit)
  // The hint speaks of the terminal, so it is left out where that panel does not exist.
  const { terminal } = useSurfaces().panels
  const { busy, run } = useGitActions()
  const init = async () => {
    await ask('gitInit', workspace)
    // Brings the new status into the store, on which the panel replaces this view. When gitInit
    // fails, this is not reached and the offer stays.
    await loadGit()
  }
  return (
    <div className="aurora-panel">
      <EmptyState
        icon={<BranchIcon size={26} />}
        title={t('git.notRepo')}
        sub={!workspace && t('misc.notify.noWorkspace')}
        hint={terminal && t('git.terminalHint').replace('Ctrl', MOD_KEY)}
      >
        <Button
          variant="primary"
          disabled={!workspace || busy !== null}
          onClick={() => void run('init', init)}
        >
          {t('git.init')}
        </Button>
      </EmptyState>
    </div>
  )
}
