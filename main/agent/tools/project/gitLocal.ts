/*
 * Carries out a fixed set of git actions on the workspace's repository and answers with text. The
 * requested name picks an entry of a table: a reading entry runs at once, while a changing one
 * checks its arguments, builds a command line, asks the user about it and only then calls the git
 * service. That command line is for the user's eyes; the work goes through the service functions
 * with the same arguments. Paths are resolved and checked before an entry sees them.
 */
import { relative, sep } from 'node:path'
import { messageOf } from '../../../../shared/base/messageOf.ts'
import { checkout, listBranches } from '../../../services/git/branches.ts'
import { diff, stage } from '../../../services/git/changes.ts'
import { commit, log } from '../../../services/git/commits.ts'
import { init } from '../../../services/git/init.ts'
import { status } from '../../../services/git/status.ts'
import { asNumber, asString } from '../../toolkit/args.ts'
import { denied, fail, ok, type ToolArgs, type ToolContext, type ToolOutcome } from '../../toolkit/context.ts'
import { isInsideWorkspace, PathEscapesWorkspace, resolveInWorkspace } from '../../toolkit/paths.ts'
import { shQuote } from '../../toolkit/quoting.ts'

/**
 * Counted in UTF-16 units and applied to successful answers; failure messages are passed on whole.
 */
const GIT_LOCAL_OUTPUT_CAP = 20_000
const DEFAULT_COMMITS = 20

interface Call {
  workspace: string
  args: ToolArgs
  /** From the workspace. */
  paths: string[]
}

/** Reads something; or changes something, once the user has allowed its command. */
type Action =
  | { read(call: Call): Promise<string> }
  | { command(call: Call): string; missing?(call: Call): string | null; run(call: Call): Promise<string> }

/** The everyday part of git on the workspace's repository. */
export async function gitLocal(args: ToolArgs, ctx: ToolContext): Promise<ToolOutcome> {
  const name = asString(args.action)
  // A plain lookup would also find inherited members, so "toString" would come back as a function.
  // hasOwn leaves such names to the failure below.
  const action = Object.hasOwn(ACTIONS, name) ? ACTIONS[name] : undefined
  if (!action) return fail(`git_local: action must be one of ${Object.keys(ACTIONS).join(' | ')}`)
  // This stands before the try, so a PathEscapesWorkspace goes on to the caller instead of
  // becoming a failed outcome here.
  const call = { workspace: ctx.workspace, args, paths: pathsOf(args.paths, ctx) }
  try {
    if ('read' in action) return ok(cut(await action.read(call)))
    // Arguments are checked before the approval, so the user isn't asked about a command that
    // lacks its message, branch or paths.
    const missing = action.missing?.(call)
    if (missing) return fail(`git_local ${name}: ${missing}`)
    const command = action.command(call)
    const payload = { command, cwd: ctx.workspace }
    const isAllowed = await ctx.approve({ kind: 'command', title: `Git ${name}`, detail: command, payload })
    return isAllowed ? ok(cut(await action.run(call))) : denied(ctx)
  } catch (error) {
    return fail(messageOf(error))
  }
}

const ACTIONS: Record<string, Action> = {
  status: {
    async read({ workspace }) {
      const found = await status(workspace)
      if (!found) throw new Error('Not a git repository. Use action "init" to make one.')
      // A status "M" is padded to two places, so a staged change reads "M  a.ts (staged)"; a path
      // that came from another reads "old.ts → new.ts".
      const changes = found.changed.map(
        ({ status, path, staged, from }) =>
          `${status.padEnd(2)} ${from ? `${from} → ` : ''}${path}${staged ? ' (staged)' : ''}`,
      )
      return [`On branch ${found.branch}`, ...(changes.length > 0 ? changes : ['Nothing has changed.'])].join(
        '\n',
      )
    },
  },
  diff: {
    async read({ workspace, paths }) {
      const found = []
      // Without paths the list is one undefined, which makes a single call with no path. Otherwise
      // the calls run one after another, and the patches keep the order of the paths.
      for (const path of paths.length > 0 ? paths : [undefined]) found.push(...(await diff(workspace, path)))
      return found.map(({ path, patch }) => `${path}:\n${patch}`).join('\n') || 'No changes in tracked files.'
    },
  },
  log: {
    async read({ workspace, args }) {
      // A null limit becomes undefined first, so it is handled like one that was left out.
      const commits = await log(workspace, asNumber(args.limit ?? undefined, DEFAULT_COMMITS))
      const lines = commits.map(({ hash, date, author, message }) => `${hash} ${date} ${author}: ${message}`)
      return lines.join('\n') || 'No commits yet.'
    },
  },
  branch: {
    async read({ workspace }) {
      const branches = await listBranches(workspace)
      const lines = branches.map(({ name, hash, current }) => `${current ? '*' : ' '} ${name} ${hash}`)
      return lines.join('\n') || 'No branches yet.'
    },
  },
  init: {
    command: () => 'git init',
    async run({ workspace }) {
      await init(workspace)
      return `Repository made in ${workspace}`
    },
  },
  add: {
    missing: ({ paths }) => (paths.length > 0 ? null : 'pass "paths"; ["."] stands for everything'),
    // The "--" ends git's options, so a path that begins with a dash is still read as a path.
    command: ({ paths }) => `git add -- ${paths.map(shQuote).join(' ')}`,
    async run({ workspace, paths }) {
      // A leading "!" would take the path out of the index.
      await stage(
        workspace,
        paths.map((path) => (path.startsWith('!') ? `./${path}` : path)),
      )
      return `Staged: ${paths.join(', ')}`
    },
  },
  commit: {
    missing: ({ args }) => (asString(args.message).trim() ? null : 'pass "message"'),
    command: ({ args }) => `git commit -m ${shQuote(asString(args.message))}`,
    async run({ workspace, args }) {
      const hash = await commit(workspace, asString(args.message))
      // The throw is caught in gitLocal and turned into a failed outcome with this text.
      if (!hash) throw new Error('Nothing is staged, so nothing was committed. Use action "add" first.')
      return `Committed ${hash}`
    },
  },
  checkout: {
    missing: ({ args }) => (asString(args.branch).trim() ? null : 'pass "branch"'),
    // Trimmed in the same way as in run, so the branch that the user approves is the one that is
    // checked out.
    command: ({ args }) => `git checkout ${shQuote(asString(args.branch).trim())}`,
    async run({ workspace, args }) {
      const branch = asString(args.branch).trim()
      await checkout(workspace, branch)
      return `On branch ${branch}`
    },
  },
}

/** A link counts as itself: git keeps where it leads, not what is there. */
function pathsOf(given: unknown, ctx: ToolContext): string[] {
  const paths = Array.isArray(given) ? given.map((path) => resolveInWorkspace(path, ctx)).filter(Boolean) : []
  // With full access no path is held to the workspace; otherwise a single one outside rejects the
  // whole call.
  const outside = ctx.fullAccess ? undefined : paths.find((path) => !isInsideWorkspace(path, ctx))
  if (outside !== undefined) throw new PathEscapesWorkspace(outside)
  // In workspace /w, /w/src/a.ts becomes "src/a.ts". The workspace itself gives an empty relative
  // path, which becomes ".".
  return paths.map((path) => relative(ctx.workspace, path).split(sep).join('/') || '.')
}

/**
 * The marker is added after the cut, so a cut text is slightly longer than the cap.
 */
const cut = (text: string): string =>
  text.length > GIT_LOCAL_OUTPUT_CAP ? `${text.slice(0, GIT_LOCAL_OUTPUT_CAP)}\n… [truncated]` : text
