const REDACTED = '«redacted»'

const VALUE = String.raw`(?:"[^"]*"|'[^']*'|[^\s&;"']+)`
const TOKEN = '[A-Za-z0-9._~+/=-]{8,}'
const PRIVATE_KEY = '(?:(?:RSA|EC|OPENSSH|DSA|PGP) )?PRIVATE KEY(?: BLOCK)?-----'

/** In this order: each pattern sees what the ones before it have left. */
const PATTERNS = [
  // A provider's secret key. The package names that begin with "sk-learn" are none.
  /\bsk-(?!learn)[\w-]{10,}/g,
  new RegExp(String.raw`\bBearer\s+${TOKEN}`, 'gi'),
  /\b(?:AKIA|ASIA|ABIA|ACCA)[A-Z0-9]{16}\b/g,
  /\bgh[pousr]_[A-Za-z0-9]{16,}\b/g,
  /\bgithub_pat_\w{20,}/g,
  /\bAIza[\w-]{30,}/g,
  /\b[sr]k_(?:live|test)_[A-Za-z0-9]{10,}\b/g,
  /\bxox[abprs]-[A-Za-z0-9-]{10,}(?!\w)/g,
  new RegExp(String.raw`\b(?:aws_)?secret[_-]access[_-]key\s*[=:]\s*${VALUE}`, 'gi'),
  new RegExp(String.raw`-----BEGIN ${PRIVATE_KEY}[\s\S]*?-----END ${PRIVATE_KEY}`, 'g'),
  new RegExp(String.raw`\bauthorization\s*:\s*\S+(?:\s+${TOKEN})?`, 'gi'),
  new RegExp(String.raw`\bx-api-key\s*:\s*\S+(?:\s+${TOKEN})?`, 'gi'),
  new RegExp(
    String.raw`\b(?:password|passwd|pwd|secret|api[_-]?key|access[_-]?token|auth[_-]?token)\s*[=:]\s*${VALUE}`,
    'gi',
  ),
]

/** A text for the log or the audit trail: without secrets, and how many places were replaced. */
export function redactText(value: unknown): { text: string; hits: number } {
  let hits = 0
  let text = textOf(value)
  for (const pattern of PATTERNS) {
    text = text.replace(pattern, () => {
      hits += 1
      return REDACTED
    })
  }
  return { text, hits }
}

/** Any value as text, also an object that has none of its own. */
export function textOf(value: unknown): string {
  try {
    return String(value ?? '')
  } catch {
    return Object.prototype.toString.call(value)
  }
}
