export type AuditKind = 'term_blocked' | 'term_allow' | 'permission' | 'fs_block' | 'secret_redacted'

/** One line of the security audit trail. */
export interface AuditEntry {
  /** ISO 8601, UTC. */
  ts: string
  kind: AuditKind
  detail?: unknown
}

/** How the terminal treats a dangerous command. */
export type TerminalGuardMode = 'on' | 'warn-only' | 'off'

export interface SecurityStatus {
  terminalGuard: TerminalGuardMode
  fsConfinement: boolean
  allowedRoots: string[]
  redactionsThisSession: number
  blockedCommands: number
  auditCount: number
  secretsStored: number
  safeStorage: { available: boolean; backend: string | null }
}

/** A standing answer to approval requests of one workspace. */
export interface ApprovalRule {
  key: string
  command: string
  ts: number
  allow: boolean
}

export interface ApprovalRuleListing {
  groups: { workspace: string; workspaceHash: string; rules: ApprovalRule[] }[]
  total: number
  file: string
}
