import { posix } from 'node:path'
import { type GitChange, type GitStatus, isConflictStatus } from '../../../shared/workspace/git.ts'
import { actionError, NOT_A_REPO } from './errors.ts'
import { git } from './run.ts'

/** The branch and what has changed, by paths that start at `workspace`. Null when that is in no repository. */
export async function status(workspace: string): Promise<GitStatus | null> {
  const [result, prefix] = await Promise.all([
    // What has changed inside a submodule is told by its own repository, and could not be staged from here.
    git(workspace, ['status', '--porcelain=v1', '-b', '-z']),
    git(workspace, ['rev-parse', '--show-prefix']),
  ])
  if (result.code === 0) return parseStatus(result.stdout, prefix.stdout.replace(/\n$/, ''))
  if (NOT_A_REPO.test(result.stderr)) return null
  throw actionError('git status', result, 'Open a valid git repository or initialize it with git init.')
}

/** @param prefix the way from the top of the repository to the folder; git's paths start at the top */
export function parseStatus(output: string, prefix = ''): GitStatus {
  const found: GitStatus = { isRepo: true, branch: 'HEAD', changed: [] }
  // Each record ends with a NUL: behind the last one there is nothing, or a record that was cut off.
  const records = output.split('\0').slice(0, -1).values()
  for (const record of records) {
    if (record.startsWith('## ')) {
      found.branch = branchOf(record.slice(3))
      found.upstream = upstreamOf(record)
      continue
    }
    const change = changeOf(record.slice(0, 2), fromFolder(prefix, record.slice(3)))
    // What was renamed or copied is followed by its old name.
    const old = /^.?[RC]/.test(record) ? records.next().value : undefined
    found.changed.push(old && change.status === 'R' ? { ...change, from: fromFolder(prefix, old) } : change)
  }
  return found
}

function branchOf(head: string): string {
  if (head.includes('(no branch)')) return '(detached)'
  // Behind the name come the branch that it follows and how far apart they are.
  const [name = ''] = head.replace(/^No commits yet on /, '').split(/\.\.\.| /)
  return name
}

/** How far the branch and the one that it follows are apart; nothing where it follows none, or one that is gone. */
function upstreamOf(head: string): GitStatus['upstream'] {
  if (!head.includes('...') || head.endsWith('[gone]')) return undefined
  const commits = (side: RegExp) => Number(head.match(side)?.[1] ?? 0)
  return { ahead: commits(/[[ ]ahead (\d+)/), behind: commits(/[[ ]behind (\d+)/) }
}

function changeOf(letters: string, path: string): GitChange {
  if (isConflictStatus(letters)) return { path, status: 'U', staged: false }
  if (letters === '??') return { path, status: letters, staged: false }
  return { path, status: letters.trim().charAt(0), staged: !letters.startsWith(' ') }
}

function fromFolder(prefix: string, path: string): string {
  if (!prefix) return path
  const way = posix.relative(prefix, path) || '.'
  return path.endsWith('/') ? `${way}/` : way
}
