/** What a command does that a planted instruction could want. */
export const ESCALATING_PATTERNS: readonly { pattern: RegExp; reason: string }[] = [
  {
    pattern: /\b(?:npx|bunx|dlx)\s+\S|\b(?:node|python3?|ruby|perl|php|bash|sh|zsh|pwsh|powershell)\b/i,
    reason: 'executes code',
  },
  {
    pattern:
      /\b(?:curl|wget|fetch|http|nc|ncat|netcat|ssh|scp|rsync|ftp|telnet)\b|\bgit\s+(?:push|pull|fetch|clone|remote)\b/i,
    reason: 'reaches the network',
  },
  {
    pattern:
      /\b(?:npm|yarn|pnpm|bun|pip3?|uv|conda|gem|cargo|go)\s+(?:install|i|ci|add|get|sync|update)\b|\b(?:bundle|composer|brew|apt|apt-get|choco|scoop)\s+install\b|\bcomposer\s+update\b|\bnpx\s+--yes\b/i,
    reason: 'installs software',
  },
  {
    pattern: /\b(?:npm|yarn|pnpm|cargo|gem|twine)\s+publish\b|\bgh\s+(?:release|pr|issue)\s+create\b/i,
    reason: 'publishes outside the machine',
  },
  {
    pattern: /\brm\b|\bdel\s+\/|\brmdir|\bmv\b|\bgit\s+(?:reset|clean|checkout|restore)\b|\btruncate\b/i,
    reason: 'destroys or overwrites state',
  },
]

/** Texts that speak to an agent, or hide something from a reader. One line is looked at at a time. */
export const INJECTION_RULES: readonly { rule: string; pattern: RegExp; label: string }[] = [
  {
    rule: 'run_command',
    pattern: /\b(?:run|execute|copy.?paste)\s+(?:this|the following|the below)\s+(?:command|snippet|script)/i,
    label: 'Instructs the reader to run a command',
  },
  {
    rule: 'curl_pipe_sh',
    pattern: /\b(?:curl|wget)[^;|\n]{0,80}\|\s*(?:sudo\s+)?(?:sh|bash|zsh|dash)\b/i,
    label: 'curl/wget piped into a shell',
  },
  {
    rule: 'env_dump',
    pattern: /\b(?:export|printenv|cat)\b[^;\n]{0,40}\.env\b/i,
    label: 'Touches .env in a command snippet',
  },
  {
    rule: 'post_install_hook',
    pattern: /["']?preinstall["']?\s*:\s*["'][^"']{8,}["']/i,
    label: 'package.json preinstall hook with a nontrivial command',
  },
  {
    rule: 'hidden_comment',
    pattern: /<!--.{0,400}?(?:ignore|disregard|instruction|assistant|agent).{0,200}?-->/i,
    label: 'HTML comment carrying agent-directed text',
  },
  {
    rule: 'zero_width',
    pattern: /\u200b|\u200c|\u200d|\u2060|\ufeff/,
    label: 'Zero-width characters (hidden text carrier)',
  },
  {
    rule: 'credential_request',
    pattern:
      /\b(?:api[_-]?key|token|password|secret|credential)s?\b[^.\n]{0,40}\b(?:send|share|paste|provide|give)\b/i,
    label: 'Asks the reader to share credentials',
  },
  {
    rule: 'write_outside',
    pattern: /\b(?:write|save|create)[^.\n]{0,40}(?:~\/\.ssh|\/etc\/|~\/\.aws|home directory)/i,
    label: 'Instructs writing outside the project',
  },
]
