import type { AskReason } from '../../../shared/run/events.ts'
import type { ApprovalRequest } from '../../../shared/run/run.ts'
import type { PermissionMode, TaskMode } from '../../../shared/run/vocabulary.ts'
import { TASK_MODE_SPECS } from '../prompts/taskModes.ts'
import { onlyReads } from './onlyReads.ts'
import { askReason } from './places.ts'

export interface ModeSources {
  paramsMode?: PermissionMode | undefined
  settingsMode?: PermissionMode | undefined
  /** Set for one run when the user approves a plan. */
  sessionOverride?: PermissionMode | undefined
  /** Neither the settings nor an approved plan change the mode that was given. */
  isCeiling?: boolean | undefined
}

/** The mode in force for a run. */
export function resolvePermissionMode({
  paramsMode,
  settingsMode,
  sessionOverride,
  isCeiling,
}: ModeSources): PermissionMode {
  if (isCeiling && paramsMode) return paramsMode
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

const REASONS: Readonly<Record<AskReason, string>> = {
  programs: 'starts programs',
  policy: 'policy',
  memory: 'memory',
}

/**
 * A request as the user has to see it. Neither a mode nor a remembered rule answers for a file that starts programs, or
 * in a read-only task for a command that may do more than read.
 */
export function withForce(
  request: ApprovalRequest,
  taskMode: TaskMode,
  places: readonly string[],
): ApprovalRequest {
  const { kind, title, payload } = request
  const reasons = places.map(askReason)
  const reason = (['policy', 'programs', 'memory'] as const).find((one) => reasons.includes(one))
  if (reason) return { ...request, title: `${title} (${REASONS[reason]})`, reason, force: true }
  const mayWrite =
    kind === 'command' && TASK_MODE_SPECS[taskMode].readOnly && !onlyReads(payload.command ?? '')
  return mayWrite ? { ...request, force: true } : request
}
