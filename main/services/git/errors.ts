import type { GitResult } from './run.ts'

/** What git says in a folder that belongs to no repository, or is the inside of one. */
export const NOT_A_REPO = /not a git repository|cannot use bare repository/i

/** What failed, why, and what helps. */
export const actionError = (action: string, result: GitResult, hint: string): Error =>
  new Error(`${action} failed (${reasonOf(result)}). ${hint}`)

export function reasonOf({ timedOut, timeoutMs, stdout, stderr }: GitResult): string {
  if (timedOut) return `timed out after ${timeoutMs}ms`
  const lines = (stderr.trim() || stdout).split('\n').map((line) => line.trim())
  return lines.find(Boolean)?.slice(0, 400) ?? 'git reported an error'
}
