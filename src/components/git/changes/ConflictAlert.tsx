/*
 * Warns of files in conflict, says how many there are and gives a button for each that opens it in
 * the editor. It keeps no state; the parent draws it only while there are conflicts.
 */
import { TriangleAlert } from 'lucide-react'
import type { GitChange } from '../../../../shared/workspace/git.ts'
import { useNumerals, useT } from '../../../hooks/useT.ts'
import { joinWorkspacePath, leafName } from '../../../lib/paths.ts'
import { useAppStore } from '../../../store/appStore.ts'
import { Button } from '../../ui/Button.tsx'

/** The files that both sides of a merge have changed. Nothing can be committed before the user has settled them. */
export function ConflictAlert({ conflicts }: { conflicts: readonly GitChange[] }) {
  const t = useT()
  const digits = useNumerals()
  const open = (path: string) => {
    // Read at the click, so that the file is opened in the folder that is current then.
    const { openFile, workspace } = useAppStore.getState()
    // Git names files relative to the workspace, while openFile is given the joined path.
    void openFile(joinWorkspacePath(workspace, path))
  }
  return (
    <div role="alert" className="git-conflict">
      <TriangleAlert size={16} aria-hidden />
      <div>
        <strong>{t('git.conflict.title')}</strong>
        <p>{t('git.conflict.detail', null, { n: digits(conflicts.length) })}</p>
        <div className="git-conflict-files">
          {conflicts.map(({ path }) => (
            <Button key={path} title={path} onClick={() => open(path)}>
              <bdi>{leafName(path)}</bdi>
            </Button>
          ))}
        </div>
      </div>
    </div>
  )
}
