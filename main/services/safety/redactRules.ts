/**
 * The shapes of secrets, in the order in which they are replaced: what an early row has labelled, a later one
 * leaves alone.
 */
export const REDACT_RULES: readonly (readonly [pattern: RegExp, replacement: string])[] = [
  [/\bsk-(?:ant|proj|svcacct|None)-[\w-]{12,}/g, '[REDACTED_API_KEY]'],
  [/\bsk-[\w-]{16,}/g, '[REDACTED_API_KEY]'],
  [/\bBearer\s+[a-z0-9._~+/=-]{12,}/gi, 'Bearer [REDACTED]'],
  [/\bAKIA[A-Z0-9]{16}\b/g, '[REDACTED_AWS_KEY]'],
  [
    /\b(?:(?:aws)?_?secret_?access_?key(?:_id)?|aws_session_token)["']?\s*[:=]\s*["']?[a-z0-9/+=]{16,}/gi,
    '[REDACTED_AWS_SECRET]',
  ],
  [/\bgh[pousr]_[A-Za-z0-9]{16,}\b/g, '[REDACTED_GITHUB_TOKEN]'],
  [/\bgithub_pat_\w{20,}/g, '[REDACTED_GITHUB_TOKEN]'],
  [/\bglpat-[\w-]{16,}/g, '[REDACTED_GITLAB_TOKEN]'],
  [/\bxox[abprs]-[A-Za-z0-9-]{10,}(?!\w)/g, '[REDACTED_SLACK_TOKEN]'],
  [/\bAIza[\w-]{30,}/g, '[REDACTED_GOOGLE_KEY]'],
  [/-----BEGIN [A-Z ]*PRIVATE KEY-----[\s\S]*?-----END [A-Z ]*PRIVATE KEY-----/g, '[REDACTED_PRIVATE_KEY]'],
  // The name stays, and so does what stands between it and the value.
  [
    /\b((?:api[-_]?key|(?:access|auth)[-_]?token|client[-_]?secret|secret|passwd|password|pwd|token|credential)["']?\s*(?:=>|:=|[:=])\s*)(["']?)[a-z0-9._~+/=-]{8,}\2/gi,
    '$1[REDACTED]',
  ],
  // A password in an address. The scheme has a limit, or a long dotted text would be read again from every dot.
  [/\b([a-z][a-z0-9+.-]{0,60}:\/\/[^\s/:@]+:)[^\s/@]+@/gi, '$1[REDACTED]@'],
]
