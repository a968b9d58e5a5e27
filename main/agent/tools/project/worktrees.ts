/*
 * Creates and removes git worktrees for the agent, each known by a short name from which both its
 * folder and its branch are derived. Both tools clean the name first, then ask the user with the
 * matching git command on the card, and only after a yes call the git service. Errors of that
 * service come back as failed outcomes and are not thrown.
 */
import { listBranches } from '../../../services/git/branches.ts'
import { createWorktree } from '../../../services/git/worktrees/create.ts'
import { sanitizeWorktreeName, worktreeBranch, worktreePath } from '../../../services/git/worktrees/names.ts'
import { removeWorktree } from '../../../services/git/worktrees/remove.ts'
import { asString } from '../../toolkit/args.ts'
import { denied, fail, ok, type ToolArgs, type ToolContext, type ToolOutcome } from '../../toolkit/context.ts'
import { coreFail, errLine } from '../../toolkit/failures.ts'
import { embedPathArg } from '../../toolkit/quoting.ts'

/** Work on a branch of its own, in a folder beside the workspace. */
export async function worktreeCreate(args: ToolArgs, ctx: ToolContext): Promise<ToolOutcome> {
  const name = sanitizeWorktreeName(asString(args.name))
  if (name === null) return badName('worktree_create')
  // This line is what the user sees and approves; the work itself is done by `createWorktree`,
  // which derives path and branch anew from the same name. The two have to stay in step.
  const command = `git worktree add ${embedPathArg(worktreePath(ctx.workspace, name))} -b ${worktreeBranch(name)}`
  if (!(await approveGit('Create worktree', command, ctx))) return denied(ctx)
  try {
    const { path, branch } = await createWorktree(ctx.workspace, name)
    return ok(`Worktree created.\npath: ${path}\nbranch: ${branch}`)
  } catch (error) {
    return fail(`worktree_create: ${errLine(error)}`)
  }
}

export async function worktreeRemove(args: ToolArgs, ctx: ToolContext): Promise<ToolOutcome> {
  const name = sanitizeWorktreeName(asString(args.name))
  if (name === null) return badName('worktree_remove')
  // Only a real `true` forces; the text "true" or the number 1 doesn't.
  const force = args.force === true
  const [path, branch] = [worktreePath(ctx.workspace, name), worktreeBranch(name)]
  const command = `git worktree remove ${force ? '--force ' : ''}${embedPathArg(path)}`
  if (!(await approveGit('Remove worktree', command, ctx))) return denied(ctx)
  try {
    await removeWorktree(ctx.workspace, name, force)
    // The branch list is read after the removal, so the answer tells what has really become of the
    // branch, whether or not force was asked for.
    const isKept = (await listBranches(ctx.workspace)).some((each) => each.name === branch)
    const fate = isKept ? 'kept: it has commits that are not merged (force removes it)' : 'deleted'
    return ok(`Worktree removed.\npath: ${path}\nbranch: ${branch} (${fate})`)
  } catch (error) {
    return fail(`worktree_remove: ${errLine(error)}`)
  }
}

const approveGit = (title: string, command: string, ctx: ToolContext): Promise<boolean> =>
  ctx.approve({ kind: 'command', title, detail: command, payload: { command, cwd: ctx.workspace } })

const badName = (tool: string): ToolOutcome =>
  coreFail(tool, 'the name has no letter or digit in it', 'pass a short slug such as "fix-auth"')
