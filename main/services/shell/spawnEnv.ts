const SENSITIVE_ENV_NAME =
  /api[_-]?key|access[_-]?key|secret|token|password|passwd|credential|auth|cookie|private[_-]?key|session[_-]?key|dsn|connection[_-]?string|webhook|database_url|redis_url|stripe|openai|anthropic|google_api|azure_|aws_|cloudflare|cf_[a-z]/i
const SECRET_ENV_VALUE =
  /^\s*(?:sk-|gh[po]_|github_pat_|AIza[\w-]{20}|AKIA[A-Z0-9]{16}|xox[baprs]-|Bearer\s+\S|(?:postgres(?:ql)?|mysql):\/\/[^\s:@]+:[^\s@]+@)/

/** The program's environment for a child that others wrote: without anything that looks like a secret. */
export function sanitizeSpawnEnv(extra: Record<string, string> = {}): NodeJS.ProcessEnv {
  const plain = Object.entries(process.env).filter(
    ([name, value]) => !SENSITIVE_ENV_NAME.test(name) && !SECRET_ENV_VALUE.test(value ?? ''),
  )
  return { ...withGitSettings(Object.fromEntries(plain), GUARDED_GIT), ...extra }
}

/**
 * Looking at a folder must not run what somebody put there. A clone can bring a whole repository as ordinary files,
 * whose settings name programs, and git would take it for one as soon as it stands in there.
 */
export const GUARDED_GIT: readonly GitSetting[] = [
  ['safe.bareRepository', 'explicit'],
  ['core.fsmonitor', 'false'],
]

export type GitSetting = readonly [key: string, value: string]

/** An environment in which git takes these settings too, before those of any file. */
export function withGitSettings(env: NodeJS.ProcessEnv, settings: readonly GitSetting[]): NodeJS.ProcessEnv {
  const first = Number(env.GIT_CONFIG_COUNT) || 0
  const added = settings.flatMap(([key, value], at) => [
    [`GIT_CONFIG_KEY_${first + at}`, key],
    [`GIT_CONFIG_VALUE_${first + at}`, value],
  ])
  return { ...env, ...Object.fromEntries(added), GIT_CONFIG_COUNT: String(first + settings.length) }
}
