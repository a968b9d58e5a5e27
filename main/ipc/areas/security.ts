import type { SECURITY } from '../../../shared/bridge/security.ts'
import { list, revoke } from '../../services/approvals/manage.ts'
import { securityStatus } from '../../services/securityStatus.ts'
import type { Forwards } from '../forwards.ts'
import { textOf } from '../hub.ts'

export const security: Forwards<typeof SECURITY> = {
  approvalsList: (workspace) => list(textOf(workspace)),
  secStatus: securityStatus,
  approvalsRevoke: (workspace, key) => revoke(textOf(workspace), textOf(key)),
}
