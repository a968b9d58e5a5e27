/*
 * Connects the page's Git calls to the Git services. Each call that takes a root passes it through
 * the same check first, and the remaining arguments are narrowed to what the service expects.
 * Worktrees that are listed, resolved or created take one more step, which allows their folder as
 * a root before the page learns of them. The commit message and the review also get the function
 * that asks the model.
 */
import { isRecord } from '../../../shared/base/isRecord.ts'
import type { GIT } from '../../../shared/bridge/git.ts'
import { PUSHES } from '../../../shared/bridge/pushes.ts'
import type { WorktreeInfo } from '../../../shared/workspace/git.ts'
import { aiComplete } from '../../agent/providers/complete.ts'
import { platform } from '../../platform/index.ts'
import { addAllowedRoot } from '../../services/files/roots.ts'
import { generateCommitMessage, reviewWorkingTree } from '../../services/git/aiTexts.ts'
import { checkout, createBranch, listBranches } from '../../services/git/branches.ts'
import { diff, stage } from '../../services/git/changes.ts'
import { cloneRepo } from '../../services/git/clone/clone.ts'
import { commit, log } from '../../services/git/commits.ts'
import { identityInfo } from '../../services/git/identity.ts'
import { init } from '../../services/git/init.ts'
import { status } from '../../services/git/status.ts'
import { createWorktree } from '../../services/git/worktrees/create.ts'
import { listWorktrees, resolveWorktree } from '../../services/git/worktrees/list.ts'
import { mergeWorktree } from '../../services/git/worktrees/merge.ts'
import { removeWorktree } from '../../services/git/worktrees/remove.ts'
import type { Forwards } from '../forwards.ts'
import { strArg, textOf } from '../hub.ts'

// Git takes an empty folder for the one that the program was started in.
const folder = (root: unknown): string => strArg(root, 'root')

export const git: Forwards<typeof GIT> = {
  gitStatus: (root) => status(folder(root)),
  gitDiff: (root, path) => diff(folder(root), textOf(path)),
  // Entries that are not text are dropped and the rest is staged: ['a.ts', 7] becomes ['a.ts'].
  // Anything but an array becomes an empty list.
  gitStage: (root, paths) => stage(folder(root), Array.isArray(paths) ? paths.filter(isText) : []),
  gitCommit: (root, message) => commit(folder(root), textOf(message)),
  gitInit: (root) => init(folder(root)),
  gitLog: (root, count) => log(folder(root), Number(count)),
  gitCheckout: (root, branch) => checkout(folder(root), textOf(branch)),
  gitBranchList: (root) => listBranches(folder(root)),
  gitBranchCreate(root, name, options) {
    // Options that are no record count as none given, so reading the two fields below can't throw
    // on null.
    const given = isRecord(options) ? options : {}
    const startPoint = textOf(given.startPoint)
    return createBranch(folder(root), textOf(name), { startPoint, checkout: Boolean(given.checkout) })
  },
  gitIdentity: (root) => identityInfo(folder(root)),
  // Listing has a side effect: every worktree in the answer becomes an allowed root, not just the
  // one that the page goes on to open.
  worktreeList: async (root) => (await listWorktrees(folder(root))).map(opened),
  async worktreeResolve(root, name) {
    const found = await resolveWorktree(folder(root), textOf(name))
    // Where nothing was found, that result goes back as it is and no root is added.
    return found && opened(found)
  },
  worktreeCreate: async (root, name) => opened(await createWorktree(folder(root), textOf(name))),
  // Only true itself forces; 1 or 'true' does not. The checkout option above is looser and takes
  // any truthy value.
  worktreeRemove: (root, name, force) => removeWorktree(folder(root), textOf(name), force === true),
  worktreeMerge: (root, name) => mergeWorktree(folder(root), textOf(name)),
  gitCommitMessage: (root) => generateCommitMessage(folder(root), aiComplete),
  gitReview: (root, base) => reviewWorkingTree(folder(root), isText(base) ? base : '', aiComplete),
  // Progress is pushed to the page while the clone runs; the outcome comes separately, as the
  // result of this call.
  gitClone: (options) => cloneRepo(options, (progress) => platform().send(PUSHES.onCloneProgress, progress)),
}

/** A conversation may work in a worktree: the page shows its files like those of the workspace. */
function opened(worktree: WorktreeInfo): WorktreeInfo {
  // Has to come before the return: the page may ask for files in the worktree as soon as it has
  // the answer.
  addAllowedRoot(worktree.path)
  return worktree
}

/**
 * A constant, so it can't be used until the module has run to here. The calls above use it only
 * when they are made, which is later.
 */
const isText = (value: unknown): value is string => typeof value === 'string'
