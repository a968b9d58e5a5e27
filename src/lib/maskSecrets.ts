const REDACTED = '«redacted»'

const ASSIGNED =
  /\b((?:api[-_]?key|password|passwd|pwd|secret|token)["']?\s*[:=]\s*)(?:(["'])[\w.~+/=-]{6,}\2|[\w.~+/=-]{6,})/gi

/** In this order: what one of them has left behind no later one takes for a secret. */
const RULES: readonly [secret: RegExp, shown: string | ((secret: string) => string)][] = [
  // The keys of several model providers begin alike. The last letters tell the user which one it is.
  [/\bsk-[\w-]{6,}/g, (key) => `sk-…${key.slice(-4)}`],
  [/\b(?:gh[pousr]|github_pat)_\w{12,}\b/g, REDACTED],
  [/\bAKIA[A-Z0-9]{16}\b/g, REDACTED],
  [/AIza[\w-]{10,}/g, REDACTED],
  [/\bBearer\s+[\w.-]{6,}/gi, `Bearer ${REDACTED}`],
  [ASSIGNED, `$1${REDACTED}`],
]

/** A command or a detail as the screen may show it. */
export const maskSecretsForDisplay = (text: unknown): string =>
  RULES.reduce(
    (masked, [secret, shown]) =>
      typeof shown === 'string' ? masked.replace(secret, shown) : masked.replace(secret, shown),
    String(text ?? ''),
  )
