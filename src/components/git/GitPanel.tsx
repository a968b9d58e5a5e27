/*
 * Puts the source control page together from the git status in the store. Opening the page loads
 * that status; while there is none, the way to a repository is shown, and once there is one,
 * Repository draws the sections. It loads the last commits and the git identity itself and hands
 * the parts of the status down. Changes and the commit area get the same work object, so an action
 * of one turns off the matching buttons of the other. A new status in the store redraws the page
 * and is a dependency of both loads.
 */
import './texts.ts'
import { RefreshCw } from 'lucide-react'
import { useEffect } from 'react'
import { type GitStatus, isConflictStatus } from '../../../shared/workspace/git.ts'
import { useActions } from '../../hooks/useActions.ts'
import { useLoad } from '../../hooks/useLoad.ts'
import { useNumerals, useT } from '../../hooks/useT.ts'
import { useAppStore } from '../../store/appStore.ts'
import { ask } from '../../store/bridge.ts'
import { BranchIcon } from '../icons/index.tsx'
import { PanelHeader } from '../pages/kit/PanelHeader.tsx'
import { Button } from '../ui/Button.tsx'
import { classes } from '../ui/classes.ts'
import { Stamp } from '../ui/marks.tsx'
import { Branches } from './Branches.tsx'
import { BranchGraph } from './BranchGraph.tsx'
import { Changes } from './changes/Changes.tsx'
import { ConflictAlert } from './changes/ConflictAlert.tsx'
import { CommitArea } from './commit/CommitArea.tsx'
import { History } from './History.tsx'
import { NoRepository } from './NoRepository.tsx'
import { ReviewFindings } from './ReviewFindings.tsx'
import { useGitActions } from './useGitActions.ts'

const EYEBROW = '03 / SOURCE CONTROL'
/** What git calls the branch when there is none. */
const DETACHED = '(detached)'
/**
 * The same commits serve as the sample for matching the style of messages, so this number changes
 * more than the list. Of eight subjects, five must have a conventional prefix to pass the limit of
 * one half; four do not.
 */
const COMMITS_SHOWN = 8

/** What has changed in the open folder, its branches and commits, and the way to a new one. */
export function GitPanel() {
  const t = useT()
  const git = useAppStore((s) => s.git)
  const loadGit = useAppStore((s) => s.loadGit)
  // The user may have been at it with other programs.
  useEffect(() => void loadGit(), [loadGit])
  // Repository is a component of its own so that its hooks and loads begin only with a status.
  // They could not stand below this return, since hooks must run in the same order on every
  // render.
  if (git) return <Repository git={git} />
  return (
    <div className="page">
      <PanelHeader eyebrow={EYEBROW} title={t('rail.git')} description={t('git.desc')} />
      <NoRepository />
    </div>
  )
}

function Repository({ git }: { git: GitStatus }) {
  const t = useT()
  const workspace = useAppStore((s) => s.workspace)
  const { loadGit, runReview, notify } = useAppStore.getState()
  const history = useLoad(() => ask('gitLog', workspace, COMMITS_SHOWN), [workspace, git])
  // The remark further down compares with false, so it does not flash up while this is still
  // loading and has no data.
  const identity = useLoad(() => ask('gitIdentity', workspace), [workspace, git])
  // For the refresh button alone. Its icon turns while busy is set, and committing does not wait
  // for it.
  const { busy, run } = useActions()
  // What changes the index comes one after another.
  const work = useGitActions()
  // Kept apart from work, so that files can be staged and committed while a model is still
  // reading.
  const review = useActions()
  // Drives two things: the alert with its files, and the lock on the commit button.
  const conflicts = git.changed.filter(({ status }) => isConflictStatus(status))
  // The failure is caught inside the action, so the user gets this one notice, without the cause.
  const startReview = () =>
    void review.run('review', () => runReview().catch(() => notify(t('git.review.failed'))))

  return (
    <div className="page git-page">
      <PanelHeader
        eyebrow={EYEBROW}
        title={t('rail.git')}
        description={t('git.desc')}
        meta={<Pills git={git} />}
        actions={
          <Button disabled={busy !== null} onClick={() => void run('refresh', loadGit)}>
            <RefreshCw size={13} className={classes(busy && 'turning')} aria-hidden />
            {t('ws.refresh')}
          </Button>
        }
      />
      {conflicts.length > 0 && <ConflictAlert conflicts={conflicts} />}
      {git.branch === DETACHED && (
        <p role="status" className="git-remark">
          {t('git.detached')}
        </p>
      )}
      {identity.data?.configured === false && (
        <p role="status" className="git-remark">
          {t('git.identityMissing')}
        </p>
      )}
      <BranchGraph branch={git.branch} distance={git.upstream} />
      <ReviewFindings isRunning={review.busy !== null} />
      <Changes changed={git.changed} work={work} isReviewing={review.busy !== null} onReview={startReview} />
      <Branches git={git} />
      <History commits={history} />
      <CommitArea
        subjects={(history.data ?? []).map(({ message }) => message)}
        hasConflicts={conflicts.length > 0}
        work={work}
      />
    </div>
  )
}

/**
 * Ahead and behind appear only above zero, and not at all without an upstream: two ahead and none
 * behind gives just ↑2. The number of changes is shown even when it is zero, and counts staged and
 * untracked files alike.
 */
function Pills({ git: { branch, upstream, changed } }: { git: GitStatus }) {
  const t = useT()
  const digits = useNumerals()
  return (
    <>
      <Stamp className="git-branch" title={`${t('sb.branch')}: ${branch}`} dir="ltr">
        <BranchIcon size={12} />
        <span>{branch}</span>
      </Stamp>
      {branch === DETACHED && (
        <Stamp tone="warn" title={t('git.detached')}>
          {t('git.detachedShort')}
        </Stamp>
      )}
      {upstream && upstream.ahead > 0 && (
        <Stamp title={t('git.ahead')} dir="ltr">
          ↑{digits(upstream.ahead)}
        </Stamp>
      )}
      {upstream && upstream.behind > 0 && (
        <Stamp title={t('git.behind')} dir="ltr">
          ↓{digits(upstream.behind)}
        </Stamp>
      )}
      <Stamp title={t('git.changes')} dir="ltr">
        {digits(changed.length)} Δ
      </Stamp>
    </>
  )
}
