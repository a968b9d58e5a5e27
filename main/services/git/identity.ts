import type { GitIdentity } from '../../../shared/workspace/git.ts'
import { git } from './run.ts'

/** Who the commits of a repository are by. Never fails: what cannot be read is empty. */
export async function identityInfo(root: string): Promise<GitIdentity> {
  const [name, email] = await Promise.all([configured(root, 'user.name'), configured(root, 'user.email')])
  return { configured: Boolean(name && email), name, email }
}

async function configured(root: string, key: string): Promise<string> {
  const { code, stdout } = await git(root, ['config', key])
  return code === 0 ? stdout.trim() : ''
}

/** Gives a repository the half of an identity that it lacks. Answers whether anything was missing. */
export async function completeIdentity(root: string): Promise<boolean> {
  const { configured: complete, name, email } = await identityInfo(root)
  if (!name) await git(root, ['config', 'user.name', 'Varova'])
  if (!email) await git(root, ['config', 'user.email', 'varova@localhost'])
  return !complete
}
