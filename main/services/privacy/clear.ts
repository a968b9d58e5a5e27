import { realpath } from 'node:fs/promises'
import { messageOf } from '../../../shared/base/messageOf.ts'
import {
  clearPersistentApprovalRules,
  clearPersistentDenyRules,
  clearApprovalRules as clearSessionRules,
} from '../approvals/sessions.ts'
import { assertSafePath } from '../files/guards.ts'
import { forgetHits } from '../flows/hits.ts'
import { withoutLearned } from '../learnedSection.ts'
import { auditAppend } from '../log/audit.ts'
import { logLine } from '../log/log.ts'
import { sessionIds } from '../sessions/store.ts'
import { updateMemory } from '../workspaceMemory.ts'

/** Deletes every conversation that is kept, one after the other. One that stays doesn't keep the others. */
export async function clearAllSessions(
  remove: (id: string) => Promise<unknown>,
): Promise<{ ok: boolean; removed: number; error?: string }> {
  let removed = 0
  try {
    for (const id of await sessionIds()) {
      try {
        await remove(id)
        removed += 1
      } catch (error) {
        logLine('warn', 'privacy', `conversation ${id} could not be deleted: ${messageOf(error)}`)
      }
    }
    forgetHits()
    return { ok: true, removed }
  } catch (error) {
    return { ok: false, removed, error: messageOf(error) }
  }
}

/**
 * Takes what the agent has learned by itself out of a workspace's memory. What people have written there stays.
 * @param forgetRest clears the folder's learned records, whose stores stand above; it fails when one of them stays
 */
export async function clearAutoMemory(
  workspace: string,
  forgetRest: (folder: string) => Promise<void>,
): Promise<{ ok: boolean; cleared: boolean; error?: string }> {
  try {
    if (!workspace.trim()) throw new Error('WORKSPACE_REQUIRED')
    const named = assertSafePath(workspace.trim(), 'workspace')
    const folder = assertSafePath(await realpath(named).catch(() => named), 'workspace')
    let cleared = false
    await updateMemory(folder, (memory) => {
      const rest = withoutLearned(memory)
      cleared = rest !== memory
      return rest
    })
    await forgetRest(folder)
    auditAppend('permission', { op: 'clear_auto_memory', workspace: folder })
    return { ok: true, cleared }
  } catch (error) {
    return { ok: false, cleared: false, error: messageOf(error) }
  }
}

/** What was allowed for a session only is gone for good; the standing rules come back with the next run. */
export const clearMcpApprovals = (): { ok: true; cleared: number } => ({
  ok: true,
  cleared: clearSessionRules(),
})

/** Forgets every answer to a request, in the open sessions and on disk. */
export function clearApprovalRules(): { ok: boolean; cleared: number } {
  let cleared = 0
  try {
    for (const clear of [clearSessionRules, clearPersistentApprovalRules, clearPersistentDenyRules])
      cleared += clear()
  } catch (error) {
    // Nobody may believe that the rules are gone.
    logLine('error', 'privacy', `approval rules could not be deleted: ${messageOf(error)}`)
    return { ok: false, cleared }
  }
  auditAppend('permission', { op: 'clear_persistent_approvals', count: cleared })
  return { ok: true, cleared }
}
