import { withoutSecrets } from '../../../../shared/workspace/secretFiles.ts'
import { PLAIN_DIFF } from '../../../services/git/changes.ts'
import { git } from '../../../services/git/run.ts'

const DIFF_CAP_CHARS = 60_000
const STATUS_CAP_CHARS = 4000

/** All that differs from the last commit, with the names of the files that git does not know. Null without a repository. */
export async function captureWorkingDiff(workspace: string): Promise<string | null> {
  const [inside, changed, status] = await Promise.all([
    git(workspace, ['rev-parse', '--is-inside-work-tree']),
    // Fails before the first commit. There may be new files all the same.
    git(workspace, ['diff', ...PLAIN_DIFF, 'HEAD'], { maxOutput: DIFF_CAP_CHARS + 1 }),
    git(workspace, ['status', '--porcelain']),
  ])
  if (inside.code !== 0 || !/true/i.test(inside.stdout) || status.code !== 0) return null

  const diff = withoutSecrets(changed.stdout.slice(0, DIFF_CAP_CHARS))
  const cut = changed.stdout.length > DIFF_CAP_CHARS ? '\n… [diff truncated]' : ''
  return `${diff}${cut}${untrackedIn(status.stdout)}`.trim()
}

function untrackedIn(status: string): string {
  const files = status
    .split('\n')
    .filter((line) => line.startsWith('??'))
    .map((line) => `- ${line.slice(2).trim()}`)
  if (files.length === 0) return ''
  return `\n\n[untracked files not in the diff above]\n${files.join('\n').slice(0, STATUS_CAP_CHARS)}`
}
