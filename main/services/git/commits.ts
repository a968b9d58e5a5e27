/*
 * Makes commits and reads the history, turning git's output into a hash, a list of entries or an
 * error that says what to do next. A commit that fails for want of an identity is tried once more
 * after completeIdentity has filled the gap. Whatever still fails is sorted by its text, and the
 * order of those checks decides which answer the caller gets.
 */
import type { GitLogEntry } from '../../../shared/workspace/git.ts'
import { actionError } from './errors.ts'
import { completeIdentity } from './identity.ts'
import { type GitResult, git } from './run.ts'

/**
 * Broad enough to match a hook's own words, so a match alone is no proof that an identity is
 * missing; completeIdentity settles that.
 */
const NO_IDENTITY = /user\.name|user\.email|please tell me who you are|identity/i
const NOTHING_STAGED = /nothing (?:added )?to commit|no changes added/
const CONFLICT =
  /unmerged|conflict|merge in progress|MERGE_HEAD|not concluded your merge|resolve your current index/i

/** Commits what is staged and returns the short hash; an empty text when nothing is staged. */
export async function commit(workspace: string, message: string): Promise<string> {
  if (!message.trim())
    throw new Error('git commit failed: the commit message is empty. Provide a message and retry.')
  // Run as a call the user asked for, so the repository's hooks take part. The retry runs them
  // again.
  const attempt = () => git(workspace, ['commit', '-m', message], { asked: true })
  let result = await attempt()
  // A hook may speak of an identity too: only a missing one is made up.
  if (lacksIdentity(result) && (await completeIdentity(workspace))) result = await attempt()
  if (result.code === 0) return hashOf(workspace, result.stdout)

  // Both streams are searched, as git reports an empty commit on stdout but many errors on stderr.
  const output = result.stdout + result.stderr
  if (NOTHING_STAGED.test(output)) return ''
  if (CONFLICT.test(output))
    throw new Error(
      'git commit blocked: unresolved merge conflicts (or an in-progress merge). Resolve every conflicted file, stage it, then retry — or run git merge --abort.',
    )
  if (lacksIdentity(result))
    throw new Error(
      'git commit blocked: no git identity could be configured automatically. Set one with git config user.name and git config user.email, then retry.',
    )
  throw actionError('git commit', result, 'Stage changes with git add first, then retry.')
}

const lacksIdentity = ({ code, stderr }: GitResult): boolean => code !== 0 && NO_IDENTITY.test(stderr)

async function hashOf(workspace: string, report: string): Promise<string> {
  const { code, stdout } = await git(workspace, ['rev-parse', '--short', 'HEAD'])
  // The commit is already made here, so a failing rev-parse is no error: "[main 1a2b3c4] add b"
  // still yields 1a2b3c4.
  return code === 0 ? stdout.trim() : (report.match(/\b[0-9a-f]{7,40}\b/)?.[0] ?? '')
}

/** The newest commits first: 30 of them unless asked for more, never over 200. */
export async function log(workspace: string, count = 30): Promise<GitLogEntry[]> {
  // Zero and NaN become 30, -5 becomes 1, 2.9 becomes 2 and 1000 becomes 200.
  const limit = Math.min(Math.max(Math.trunc(count) || 30, 1), 200)
  // Four fields parted by tabs, the subject last because it may hold tabs itself; entryOf joins
  // those pieces again.
  const format = '--pretty=format:%h%x09%an%x09%ad%x09%s'
  const result = await git(workspace, ['log', '-n', String(limit), format, '--date=short'])
  if (result.code === 0) return linesOf(result.stdout).map(entryOf)
  if (/does not have any commits|not a git repository/i.test(result.stderr)) return []
  throw actionError('git log', result, 'Open a repository with at least one commit.')
}

function entryOf(line: string): GitLogEntry {
  const [hash = '', author = '', date = '', ...message] = line.split('\t')
  return { hash, author, date, message: message.join('\t') }
}

/**
 * Without the filter, empty output would count as one blank entry.
 */
const linesOf = (text: string): string[] => text.split(/\r?\n/).filter(Boolean)
