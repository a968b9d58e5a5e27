/*
 * Draws one changed file with its status, a button for its diff and one that stages or unstages
 * it. The diff is left to the parent, which knows what is loading, while staging goes straight to
 * the store.
 */
import { FileDiff, Minus, Plus } from 'lucide-react'
import type { GitChange } from '../../../../shared/workspace/git.ts'
import { useT } from '../../../hooks/useT.ts'
import { leafName } from '../../../lib/paths.ts'
import { useAppStore } from '../../../store/appStore.ts'
import { IconButton } from '../../ui/Button.tsx'
import { Stamp } from '../../ui/marks.tsx'
import { Spinner } from '../../ui/Spinner.tsx'
import { changeTone } from '../tones.ts'
import { useGitActions } from '../useGitActions.ts'

interface ChangeRowProps {
  change: GitChange
  /** Its diff is on the way. */
  isLoading: boolean
  /**
   * The parent may ignore the call while another diff of its group is loading.
   */
  onDiff: () => void
}

export function ChangeRow({ change: { path, status, staged }, isLoading, onDiff }: ChangeRowProps) {
  const t = useT()
  const { run } = useGitActions()
  const { gitStage } = useAppStore.getState()
  // The path is drawn beside the name only where the two differ, so a file at the top of the
  // folder is not named twice.
  const name = leafName(path)
  // The status for untracked files is looked at first and wins over the staged flag.
  const kind = t(status === '??' ? 'git.untracked' : staged ? 'git.staged' : 'git.changes')
  // Wording and action hang on the same flag and must change together. A staged src/a.ts is sent
  // as "!src/a.ts", which takes it out; an unstaged one is sent as "src/a.ts".
  const toggle = t(staged ? 'git.unstage' : 'git.stage')
  return (
    <li className="git-row" title={path}>
      <Stamp tone={changeTone(status)} className="git-status" title={kind} dir="ltr">
        {status}
      </Stamp>
      <span className="git-name" dir="ltr">
        {name}
      </span>
      <span className="git-path" dir="ltr">
        {path !== name && path}
      </span>
      <IconButton
        aria-label={`${t('git.viewDiff')} — ${name}`}
        title={t(isLoading ? 'misc.loading' : 'git.viewDiff')}
        disabled={isLoading}
        onClick={onDiff}
      >
        {isLoading ? <Spinner size={13} /> : <FileDiff size={14} aria-hidden />}
      </IconButton>
      <IconButton
        aria-label={`${toggle} — ${name}`}
        title={toggle}
        onClick={() => void run('stage', () => gitStage([staged ? `!${path}` : path]))}
      >
        {staged ? <Minus size={14} aria-hidden /> : <Plus size={14} aria-hidden />}
      </IconButton>
    </li>
  )
}
