/*
 * Passes the page's requests about approvals, the audit log and the security status on to the
 * services. Handlers that take a workspace, key or command turn it into a text first.
 */
import type { SECURITY } from '../../../shared/bridge/security.ts'
import type { TERMINAL } from '../../../shared/bridge/terminal.ts'
import { list, revoke } from '../../services/approvals/manage.ts'
import { auditClear, auditRecent } from '../../services/log/audit.ts'
import { armAllowOnce } from '../../services/safety/guard.ts'
import { securityStatus } from '../../services/securityStatus.ts'
import type { Forwards } from '../forwards.ts'
import { textOf } from '../hub.ts'

/**
 * Members are optional in Forwards, so areas can share a bridge: privacy.ts answers other members
 * of SECURITY, and terminal.ts others of TERMINAL.
 */
export const security: Forwards<typeof SECURITY & typeof TERMINAL> = {
  approvalsList: (workspace) => list(textOf(workspace)),
  secStatus: securityStatus,
  secAuditRecent: auditRecent,
  secAuditClear: auditClear,
  termAllowOnce: (command) => armAllowOnce(textOf(command)),
  approvalsRevoke: (workspace, key) => revoke(textOf(workspace), textOf(key)),
}
