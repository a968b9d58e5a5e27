import type { SECURITY } from '../../../shared/bridge/security.ts'
import { clearApprovalRules, clearAutoMemory, clearMcpApprovals } from '../../services/privacy/clear.ts'
import { exportDataZip } from '../../services/privacy/exportData.ts'
import type { Forwards } from '../forwards.ts'
import { textOf } from '../hub.ts'

/** What the user takes along, or has forgotten. */
export const privacy: Forwards<typeof SECURITY> = {
  secClearMemory: (workspace) => clearAutoMemory(textOf(workspace)),
  secClearMcpApprovals: clearMcpApprovals,
  secClearApprovals: clearApprovalRules,
  secExportData: () => exportDataZip(),
}
