/*
 * Sums up the uncommitted work from two git commands that run side by side: line counts for
 * tracked files and the names of new ones. Whether HEAD exists is asked first, because a diff
 * against it fails without a commit. If either command fails, the whole answer does.
 */
import { PLAIN_DIFF } from '../../../services/git/changes.ts'
import { actionError } from '../../../services/git/errors.ts'
import { type GitResult, git } from '../../../services/git/run.ts'
import { fail, ok, type ToolArgs, type ToolContext, type ToolOutcome } from '../../toolkit/context.ts'

const GIT_TIMEOUT_MS = 60_000
const DIFF_STAT_MAX_FILES = 100

/** How much has changed since the last commit, file by file. */
export async function diffStat(_: ToolArgs, { workspace, signal }: ToolContext): Promise<ToolOutcome> {
  const run = (...args: string[]) => git(workspace, args, { timeoutMs: GIT_TIMEOUT_MS, signal })
  // Outside a repository this is false as well; ls-files then fails and supplies the error.
  const hasCommits = (await run('rev-parse', '--verify', '--quiet', 'HEAD')).code === 0
  const [changed, fresh] = await Promise.all([
    hasCommits ? run('diff', '--numstat', '--relative', ...PLAIN_DIFF, 'HEAD') : null,
    // Before the first commit everything is new.
    run('ls-files', '--others', '--exclude-standard', ...(hasCommits ? [] : ['--cached'])),
  ])
  const failed = [changed, fresh].find((result) => result && result.code !== 0)
  if (failed) return fail(actionError('diff_stat', failed, 'Open a valid git repository and retry.').message)

  const counts = linesOf(changed).map(countOf)
  const added = linesOf(fresh)
  if (counts.length + added.length === 0) return ok('Nothing has changed since the last commit.')
  // Binary files have null here and add 0, but still count as changed files.
  const sum = (key: 'plus' | 'minus') => counts.reduce((total, each) => total + (each[key] ?? 0), 0)
  const rows = [
    ...counts.map(({ plus, minus, path }) =>
      plus === null ? `binary  ${path}` : `+${plus} -${minus}  ${path}`,
    ),
    ...added.map((path) => `new  ${path}`),
  ]
  // With 130 rows, 100 are shown and 30 are reported as more. New files stand last and are cut
  // first; the totals cover all rows.
  const more = rows.length - DIFF_STAT_MAX_FILES
  return ok(
    [
      `${counts.length} changed file(s), +${sum('plus')} -${sum('minus')}; ${added.length} new file(s)`,
      ...rows.slice(0, DIFF_STAT_MAX_FILES),
      ...(more > 0 ? [`… [${more} more files]`] : []),
    ].join('\n'),
  )
}

const linesOf = (result: GitResult | null): string[] => result?.stdout.split('\n').filter(Boolean) ?? []

/** The lines that were added and removed, and the path; a binary file has no lines. */
function countOf(row: string): { plus: number | null; minus: number | null; path: string } {
  // "3\t1\tsrc/a.ts" gives 3, 1 and the path. Git writes "-" for both counts of a binary file,
  // which Number would turn into NaN and so spoil the sums.
  const [plus = '', minus = '', ...path] = row.split('\t')
  const count = (text: string) => (text === '-' ? null : Number(text))
  return { plus: count(plus), minus: count(minus), path: path.join('\t') }
}
