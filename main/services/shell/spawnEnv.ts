const SENSITIVE_ENV_NAME =
  /api[_-]?key|access[_-]?key|secret|token|password|passwd|credential|auth|cookie|private[_-]?key|session[_-]?key|dsn|connection[_-]?string|webhook|database_url|redis_url|stripe|openai|anthropic|google_api|azure_|aws_|cloudflare|cf_[a-z]/i

const SECRET_ENV_VALUE =
  /^\s*(?:sk-|gh[po]_|github_pat_|AIza[\w-]{20}|AKIA[A-Z0-9]{16}|xox[baprs]-|Bearer\s+\S|(?:postgres(?:ql)?|mysql):\/\/[^\s:@]+:[^\s@]+@)/

/** The program's environment for a child that others wrote: without anything that looks like a secret. */
export function sanitizeSpawnEnv(extra: Record<string, string> = {}): NodeJS.ProcessEnv {
  const plain = Object.entries(process.env).filter(
    ([name, value]) => !SENSITIVE_ENV_NAME.test(name) && !SECRET_ENV_VALUE.test(value ?? ''),
  )
  return { ...Object.fromEntries(plain), ...extra }
}
