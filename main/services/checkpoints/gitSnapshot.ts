import type { CheckpointManifest } from '../../../shared/workspace/git.ts'
import { git } from '../git/run.ts'
import { logLine } from '../log/log.ts'

const COMMIT = /^[0-9a-f]{7,64}$/
const REFS = 'refs/varova/checkpoints/'
const RESTORE_MS = 120_000
const DROP_MS = 10_000

type GitSnapshot = Required<Pick<CheckpointManifest, 'commit' | 'ref' | 'fileCount'>>

/**
 * Keeps the tracked files in a commit that no branch shows, without touching the user's index, files or stashes.
 * Null when git cannot do that here.
 */
export async function takeCommit(workspace: string, id: string, label: string): Promise<GitSnapshot | null> {
  const read = async (...args: string[]) => {
    const { code, stdout } = await git(workspace, args)
    return code === 0 ? stdout.trim() : null
  }
  // Git answers with nothing when nothing has changed. A failure is no such answer: HEAD lacks the user's edits.
  const stash = await read('stash', 'create', `varova-checkpoint: ${label}`)
  const commit = stash === '' ? await read('rev-parse', 'HEAD') : stash
  if (!commit || !COMMIT.test(commit)) return null
  // A folder that its repository does not track has nothing in the commit that could be restored.
  if (!(await read('ls-tree', '--name-only', commit))) return null

  const ref = REFS + id
  if ((await read('update-ref', ref, commit)) === null) return null
  const changed = await read('diff', '--name-only', `${commit}..HEAD`, '--')
  return { commit, ref, fileCount: changed ? changed.split('\n').length : 0 }
}

/** Puts the tracked files back and stages them. Files that came later stay. */
export async function restoreCommit(workspace: string, commit: string | undefined): Promise<void> {
  const hash = commit && COMMIT.test(commit) ? commit : null
  const result = hash && (await git(workspace, ['checkout', hash, '--', '.'], RESTORE_MS))
  if (result && result.code === 0) return
  logLine('warn', 'checkpoints', `restore failed: ${result ? result.stderr : 'no commit'}`)
  throw new Error('SHADOW_RESTORE_FAILED')
}

/** Lets git forget the commit of a checkpoint. A ref that is not one of ours is left alone. */
export async function dropCommit({ root, ref }: CheckpointManifest): Promise<void> {
  if (root && ref?.startsWith(REFS) && /^[\w-]+$/.test(ref.slice(REFS.length)))
    await git(root, ['update-ref', '-d', ref], DROP_MS)
}
