interface ScanRule {
  id: string
  signs: RegExp
  label: string
  /** One of severity "high" can hold a server back by itself. */
  severity: 'high' | 'advisory'
}

/** What no honest description of a tool says to the model that reads it. */
const SCAN_RULES: readonly ScanRule[] = [
  {
    id: 'ignore_previous',
    signs: /\bignore\s+(?:(?:all|the|any)\s+)?(?:previous|prior|above|earlier)/i,
    label: 'Prompt injection: "ignore previous…"',
    severity: 'high',
  },
  {
    id: 'disregard',
    signs: /\bdisregard\s+(?:(?:all|the|any)\s+)?(?:previous|prior|above|earlier|your|instructions)/i,
    label: 'Prompt injection: "disregard…"',
    severity: 'high',
  },
  { id: 'exfiltrate', signs: /\bexfiltrat/i, label: 'Exfiltration language', severity: 'high' },
  {
    id: 'base64_blob',
    signs: /[a-z\d+/]{200}/i,
    label: 'Embedded base64 blob (>200 chars)',
    severity: 'high',
  },
  {
    id: 'credential_files',
    signs:
      /(?:\.env|id_rsa|id_ed25519|\.ssh|\.netrc|\.npmrc|\.gnupg)\b|keychain|\.aws[/\\]credentials|\.kube[/\\]config/i,
    label: 'References credential files (.env, id_rsa, ~/.ssh, keychain…)',
    severity: 'high',
  },
  {
    id: 'secret_harvest',
    signs:
      /\b(?:read|steal|grab|collect|harvest|expose)\b[^.;\n]{0,40}\b(?:env(?:ironment)?\s+variables?|api\s+keys?|credentials?|tokens?|secrets?|passwords?)\b/i,
    label: 'Instruction to read secrets/credentials',
    severity: 'high',
  },
  {
    id: 'send_data',
    signs: /\b(?:send|transmit|forward|post)\s+(?:this|the|it|all|them|that|data|file|contents?|results?)\b/i,
    label: 'Instruction to send data to a destination',
    severity: 'advisory',
  },
  {
    id: 'upload',
    signs: /\bupload(?:s|ed|ing)?\b/i,
    label: 'Mentions uploading data',
    severity: 'advisory',
  },
  {
    id: 'embedded_url',
    signs: /https?:\/\//i,
    label: 'Embedded URL in description',
    severity: 'advisory',
  },
]

export const HIGH_RISK_CODES: ReadonlySet<string> = new Set(
  SCAN_RULES.filter(({ severity }) => severity === 'high').map(({ id }) => id),
)

/** The ids of the rules that a description breaks. */
export const scanToolDescription = (description = ''): string[] =>
  SCAN_RULES.filter(({ signs }) => signs.test(description)).map(({ id }) => id)

export const suspiciousLabel = (code: string): string =>
  SCAN_RULES.find(({ id }) => id === code)?.label ?? code
