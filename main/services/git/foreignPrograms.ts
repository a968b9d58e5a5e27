import { runProgram } from '../shell/runProgram.ts'
import { type GitSetting, sanitizeSpawnEnv, withGitSettings } from '../shell/spawnEnv.ts'

const TIMEOUT_MS = 10_000

/** Git takes no hooks, no watcher and no checker of signatures from the folder's configuration. */
export const NO_PROGRAMS = ['core.hooksPath=/dev/null', 'core.fsmonitor=false', 'log.showSignature=false']

/** These look at no file of the folder, so no filter has a say. */
const READS_NO_FILES = new Set(
  `check-ref-format commit-tree config diff-tree for-each-ref log ls-tree rev-parse update-ref write-tree`.split(
    ' ',
  ),
)

/**
 * An environment in which git runs none of the programs that a folder's own configuration names, for calls that the
 * user has not asked for. Null when that configuration can't be looked through.
 */
export async function withoutPrograms(
  folder: string,
  command: readonly string[],
): Promise<NodeJS.ProcessEnv | null> {
  // What a partial clone lacks is fetched by whatever program its configuration names: nothing may be fetched.
  const env: NodeJS.ProcessEnv = { ...sanitizeSpawnEnv(), GIT_ALLOW_PROTOCOL: '' }
  const verb = command.find((word, at) => !word.startsWith('-') && command[at - 1] !== '-c') ?? ''
  if (READS_NO_FILES.has(verb)) return env
  const args = ['-C', folder, 'config', '-z', '--show-scope', '--get-regexp', '^filter\\.']
  const listed = await runProgram('git', args, { cwd: '/', env, timeoutMs: TIMEOUT_MS })
  if (listed.truncated || listed.ended === 'timeout') return null
  return withGitSettings(env, usersFilters(listed.stdout))
}

/**
 * The filters that a folder names, each as the user's own configuration has it: large files are still taken for what
 * they are, and a filter that only the folder knows is none.
 *
 * @param listed for each setting its scope, a zero, its key, a line feed, its value, a zero
 */
export function usersFilters(listed: string): GitSetting[] {
  const fields = listed.split('\0')
  const users = new Map<string, string>()
  const folders = new Set<string>()
  for (let at = 0; at + 1 < fields.length; at += 2) {
    const [, key = '', value = ''] = /^([^\n]*)\n?(.*)$/s.exec(fields[at + 1] ?? '') ?? []
    if (fields[at] === 'local' || fields[at] === 'worktree') folders.add(key)
    else users.set(key, value)
  }
  return [...folders].map((key) => [key, users.get(key) ?? ''])
}
