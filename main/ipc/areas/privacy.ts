import type { SECURITY } from '../../../shared/bridge/security.ts'
import { workspaceOf } from '../../agent/memory/folderStore.ts'
import { clearSnapshot } from '../../agent/memory/snapshot/store.ts'
import { clearDNA, loadDNA } from '../../agent/memory/userModel/store.ts'
import { clearApprovalRules, clearAutoMemory, clearMcpApprovals } from '../../services/privacy/clear.ts'
import { exportDataZip } from '../../services/privacy/exportData.ts'
import type { Forwards } from '../forwards.ts'
import { textOf } from '../hub.ts'

/** What the user takes along, or has forgotten. */
export const privacy: Forwards<typeof SECURITY> = {
  secClearMemory: (workspace) => clearAutoMemory(textOf(workspace), forgetLearned),
  secClearMcpApprovals: clearMcpApprovals,
  secClearApprovals: clearApprovalRules,
  secExportData: () => exportDataZip(() => loadDNA()),
}

/** The folder's layer of the user model, and what conversations have left in its snapshot. */
async function forgetLearned(folder: string): Promise<void> {
  if (!workspaceOf(folder)) return
  if (!clearDNA('workspace', folder).cleared)
    throw new Error('The user model of this folder could not be deleted.')
  await clearSnapshot(folder)
}
