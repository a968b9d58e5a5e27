/*
 * Gathers a snapshot of the guards from the audit file, the platform's keystore, the settings and
 * the services for roots, logging and the command guard. It changes nothing itself, and of the
 * provider keys it passes on just the number that are not empty.
 */
import type { SecurityStatus } from '../../shared/security.ts'
import { platform } from '../platform/index.ts'
import { confineActive, listAllowedRoots } from './files/roots.ts'
import { readAuditFile } from './log/audit.ts'
import { sessionRedactions } from './log/log.ts'
import { guardMode } from './safety/guard.ts'
import { getSettings } from './settings/store.ts'

const AUDIT_ENTRIES = 2000

/** How well the user's machine and secrets are guarded at this moment. */
export function securityStatus(): SecurityStatus {
  const { total, blocked } = readAuditFile(AUDIT_ENTRIES)
  const { keystore } = platform()
  // Asked once, so that the flag and the backend below agree; without a keystore the backend is
  // not asked for and stays null.
  const available = keystore.available()
  return {
    terminalGuard: guardMode(),
    fsConfinement: confineActive(),
    allowedRoots: listAllowedRoots(),
    redactionsThisSession: sessionRedactions(),
    blockedCommands: blocked,
    auditCount: total,
    secretsStored: Object.values(getSettings().providers).filter((entry) => entry?.apiKey).length,
    safeStorage: { available, backend: available ? keystore.backend() : null },
  }
}
