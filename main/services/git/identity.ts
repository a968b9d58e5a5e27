import type { GitIdentity } from '../../../shared/workspace/git.ts'
import { git } from './run.ts'

/** Who the commits of a repository are by. Never fails: what cannot be read is empty. */
export async function identityInfo(workspace: string): Promise<GitIdentity> {
  const [name, email] = await Promise.all([
    configured(workspace, 'user.name'),
    configured(workspace, 'user.email'),
  ])
  return { configured: Boolean(name && email), name, email }
}

async function configured(workspace: string, key: string): Promise<string> {
  const { code, stdout } = await git(workspace, ['config', key])
  return code === 0 ? stdout.trim() : ''
}

/** Gives a repository the half of an identity that it lacks. Returns whether anything was missing. */
export async function completeIdentity(workspace: string): Promise<boolean> {
  const { configured: complete, name, email } = await identityInfo(workspace)
  if (!name) await git(workspace, ['config', 'user.name', 'Varova'])
  if (!email) await git(workspace, ['config', 'user.email', 'varova@localhost'])
  return !complete
}
