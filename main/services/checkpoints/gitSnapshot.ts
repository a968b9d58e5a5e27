import { messageOf } from '../../../shared/base/messageOf.ts'
import type { CheckpointManifest } from '../../../shared/workspace/git.ts'
import { git } from '../git/run.ts'
import { logLine } from '../log/log.ts'
import { type Changed, changedIn, converted } from './converted.ts'
import { linesOf, submodules, untrackedFiles, unwatchedFiles, watchFiles } from './coverage.ts'
import { copyNamed } from './fileSnapshot.ts'
import { copiesIn, folderOf } from './manifest.ts'
import { gitIn, type RunGit, withOwnIndex } from './ownIndex.ts'

const COMMIT = /^[0-9a-f]{7,64}$/
const REFS = 'refs/varova/checkpoints/'
const DROP_MS = 10_000

type GitSnapshot = Pick<CheckpointManifest, 'commit' | 'ref' | 'files' | 'fileCount' | 'staged' | 'uncovered'>

/**
 * Keeps the files of a workspace, untracked ones too, in a commit that no branch shows. Ignored files stay out. The
 * user's index, files and stashes are not touched. Null when git cannot do that here.
 */
export async function takeCommit(
  { root, id, label }: Pick<CheckpointManifest, 'root' | 'id' | 'label'>,
  folder: string,
): Promise<GitSnapshot | null> {
  try {
    return await withOwnIndex(root, folder, async (run) => {
      const taken = await snapshot(run, root, REFS + id, label)
      if (!taken) return null
      const { changed, ...rest } = taken
      return { ...rest, files: await copyNamed(root, copiesIn(folder), await converted(run, root, changed)) }
    })
  } catch (error) {
    logLine('info', 'checkpoints', `the files are copied, because ${messageOf(error)}`)
    return null
  }
}

async function snapshot(
  run: RunGit,
  workspace: string,
  ref: string,
  label: string,
): Promise<(Omit<GitSnapshot, 'files'> & { changed: Changed[] }) | null> {
  const commitOf = (tree: string, ...parents: string[]) => {
    const after = parents.flatMap((parent) => ['-p', parent])
    return hashOf(run, 'commit-tree', tree, ...after, '-m', `varova-checkpoint: ${label}`)
  }
  // Side by side, because each of these reads the whole index.
  const [head, staged, { files, leftOut }, unwatched] = await Promise.all([
    hashOf(run, 'rev-parse', '--verify', 'HEAD'),
    stageTracked(run),
    untrackedFiles(run, workspace),
    unwatchedFiles(run),
  ])
  await watchFiles(run, unwatched)
  const lines = linesOf([...files, ...unwatched])
  if (lines) await run(['update-index', '--add', '--remove', '--replace', '-z', '--stdin'], lines)
  const tree = await hashOf(run, 'write-tree')

  const [commit, listed, differences, repositories] = await Promise.all([
    // Made like a stash: its second parent holds what was staged, and git keeps both as long as the ref is there.
    staged ? commitOf(staged, head).then((before) => commitOf(tree, head, before)) : commitOf(tree, head),
    run(['ls-tree', '--name-only', tree]),
    run(['diff-tree', '-r', '-z', '--relative', head, tree, '--', '.']),
    submodules(run, workspace, tree),
  ])
  // A folder that its repository ignores has nothing in there that could be restored.
  if (!listed) return null
  await run(['update-ref', ref, commit])
  const uncovered = [...repositories, ...leftOut]
  const changed = changedIn(differences)
  return { commit, ref, fileCount: changed.length, ...(staged && { staged }), uncovered, changed }
}

/** Returns the tree of what was staged before; null in a merge with conflicts, where that is no tree. */
async function stageTracked(run: RunGit): Promise<string | null> {
  const staged = await hashOf(run, 'write-tree').catch(() => null)
  // Like `add --update`, but that would have git look into the submodules, by whatever programs their settings name.
  const looks = ['diff-files', '--name-only', '--relative', '--ignore-submodules=dirty', '-z']
  const changed = await run([...looks, '--', '.'])
  if (changed) await run(['update-index', '--add', '--remove', '--replace', '-z', '--stdin'], changed)
  return staged
}

const hashOf = async (run: RunGit, ...args: string[]): Promise<string> => (await run(args)).trim()

/** Puts back what git has kept of the files, and what was staged. Files that came later stay. */
export async function restoreCommit(workspace: string, manifest: CheckpointManifest): Promise<void> {
  const { id, commit = '', staged = '' } = manifest
  try {
    if (!COMMIT.test(commit)) throw new Error('no commit')
    // First, because it fails while another git is at work, and then nothing has been changed.
    if (COMMIT.test(staged)) await restoreStaged(workspace, commit, staged)
    await withOwnIndex(workspace, folderOf(id), async (run) => {
      await watchFiles(run, await unwatchedFiles(run))
      await run(['read-tree', '--reset', commit])
      // Files that are as they were keep their dates. Git calls it a failure when there are others.
      await run(['update-index', '-q', '--refresh']).catch(() => {})
      await run(['checkout-index', '--all', '--force'])
    })
  } catch (error) {
    logLine('warn', 'checkpoints', `restore failed: ${messageOf(error)}`)
    throw new Error('SHADOW_RESTORE_FAILED')
  }
}

/** What is staged belongs to a commit. After another one, or in a merge, the index stays as it is. */
async function restoreStaged(workspace: string, commit: string, staged: string): Promise<void> {
  const run = gitIn(workspace)
  const answers = async (...args: string[]) => (await git(workspace, args)).code === 0
  const [head, base] = (await run(['rev-parse', 'HEAD', `${commit}^1`])).split('\n')
  if (head !== base || (await answers('rev-parse', '--quiet', '--verify', 'MERGE_HEAD'))) return
  if (!(await answers('diff-index', '--cached', '--quiet', staged)))
    await run(['read-tree', '--reset', staged])
}

/** Lets git forget the commit of a checkpoint. A ref that is not one of ours is left alone. */
export async function dropCommit({ root, ref }: Pick<CheckpointManifest, 'root' | 'ref'>): Promise<void> {
  if (root && ref?.startsWith(REFS) && /^[\w-]+$/.test(ref.slice(REFS.length)))
    await git(root, ['update-ref', '-d', ref], { timeoutMs: DROP_MS })
}
