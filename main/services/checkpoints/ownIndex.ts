import { copyFile, mkdir, rm, stat, utimes } from 'node:fs/promises'
import { dirname, join, resolve } from 'node:path'
import { reasonOf } from '../git/errors.ts'
import { type GitOptions, git } from '../git/run.ts'

/** Reading and writing the files of a large project takes its time. */
const TIMEOUT_MS = 120_000
/** The names of a few hundred thousand files. */
const MAX_OUTPUT = 64 * 1024 * 1024
/** A commit needs somebody who made it, and line ends that git would change are no reason to keep nothing. */
const SETTINGS = ['user.name=Varova', 'user.email=varova@localhost', 'core.safecrlf=false']

/** Returns what git prints, and throws git's reason when it fails. */
export type RunGit = (args: readonly string[], input?: string) => Promise<string>

export function gitIn(workspace: string, env: NodeJS.ProcessEnv = {}): RunGit {
  const settings = SETTINGS.flatMap((setting) => ['-c', setting])
  return async (args, input) => {
    const options: GitOptions = { env, timeoutMs: TIMEOUT_MS, maxOutput: MAX_OUTPUT }
    if (input !== undefined) options.input = input
    const result = await git(workspace, [...settings, ...args], options)
    if (result.code === 0) return result.stdout
    throw new Error(`git ${args[0]} failed (${reasonOf(result)})`)
  }
}

/**
 * Lets git stage whatever it likes: it works on a copy of the repository's index, and the user's own stays as it is.
 * The copy knows which files are unchanged, so that git reads only the others.
 * @param folder where the copy may lie
 */
export async function withOwnIndex<T>(
  workspace: string,
  folder: string,
  work: (run: RunGit) => Promise<T>,
): Promise<T> {
  const path = await gitIn(workspace)(['rev-parse', '--git-path', 'index'])
  const original = resolve(workspace, path.replace(/\n$/, ''))
  const copy = join(folder, 'index')
  try {
    await mkdir(dirname(copy), { recursive: true })
    await copyFile(original, copy)
    // Git looks twice at a file that is as new as its index. With a newer copy, it would miss an edit.
    const written = new Date(Math.floor((await stat(original)).mtimeMs))
    await utimes(copy, written, written)
    return await work(gitIn(workspace, { GIT_INDEX_FILE: copy }))
  } finally {
    await rm(copy, { force: true })
  }
}
