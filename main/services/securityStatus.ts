import type { SecurityStatus, TerminalGuardMode } from '../../shared/security.ts'
import { platform } from '../platform/index.ts'
import { confineActive, listAllowedRoots } from './files/roots.ts'
import { readAuditFile } from './log/audit.ts'
import { sessionRedactions } from './log/log.ts'
import { getSettings } from './settings/store.ts'

const AUDIT_ENTRIES = 2000

/** How well the user's machine and secrets are guarded at this moment. */
export function securityStatus(): SecurityStatus {
  const { terminalGuard, providers } = getSettings()
  const { total, blocked } = readAuditFile(AUDIT_ENTRIES)
  const { keystore } = platform()
  const available = keystore.available()
  return {
    terminalGuard: guardMode(terminalGuard),
    fsConfinement: confineActive(),
    allowedRoots: listAllowedRoots(),
    redactionsThisSession: sessionRedactions(),
    blockedCommands: blocked,
    auditCount: total,
    secretsStored: Object.values(providers).filter((entry) => entry?.apiKey).length,
    safeStorage: { available, backend: available ? keystore.backend() : null },
  }
}

/** Whatever is not plainly a weaker guard counts as the full one. */
const guardMode = (stored: unknown): TerminalGuardMode =>
  stored === 'warn-only' || stored === 'off' ? stored : 'on'
