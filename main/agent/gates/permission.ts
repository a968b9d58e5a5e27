import type { ApprovalRequest } from '../../../shared/run/run.ts'
import type { PermissionMode } from '../../../shared/run/vocabulary.ts'

export interface ModeSources {
  paramsMode?: PermissionMode | undefined
  settingsMode?: PermissionMode | undefined
  /** Set for one run when the user approves a plan. */
  sessionOverride?: PermissionMode | undefined
}

/** The mode in force for a run. */
export function resolvePermissionMode({
  paramsMode,
  settingsMode,
  sessionOverride,
}: ModeSources): PermissionMode {
  const asked = [paramsMode, settingsMode]
  // An approved plan is there to be carried out: its override takes the place of "plan" for this run.
  if (!sessionOverride && asked.includes('plan')) return 'plan'
  if (asked.includes('fullAccess')) return 'fullAccess'
  return sessionOverride ?? paramsMode ?? settingsMode ?? 'default'
}

/** Whether the mode alone approves a request. A forced request always reaches the user. */
export function shouldAutoApprove(
  mode: PermissionMode,
  request: Pick<ApprovalRequest, 'kind' | 'force'>,
): boolean {
  if (request.force) return false
  return mode === 'fullAccess' || (mode === 'autoEdit' && request.kind === 'write')
}
