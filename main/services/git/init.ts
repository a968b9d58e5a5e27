/*
 * Runs `git init` in the given folder and turns a nonzero exit code into an actionable error.
 */
import { actionError } from './errors.ts'
import { git } from './run.ts'

/** Makes a repository of a folder. */
export async function init(workspace: string): Promise<true> {
  const result = await git(workspace, ['init'])
  if (result.code === 0) return true
  throw actionError('git init', result, 'Check that the folder exists and is writable.')
}
