import { realpathSync } from 'node:fs'
import { join } from 'node:path'
import { oneLine } from '../../../shared/base/text.ts'
import type { ApprovalRequest } from '../../../shared/run/run.ts'
import type { TaskMode } from '../../../shared/run/vocabulary.ts'
import { isMutatingCommand } from '../../services/safety/mutating.ts'
import { TASK_MODE_SPECS } from '../prompts/taskModes.ts'

/** What a task mode has against a request whose changes land at these places; null when nothing. */
export function readOnlyRule(
  taskMode: TaskMode,
  workspace: string,
  { kind, title, payload }: ApprovalRequest,
  places: readonly string[],
): string | null {
  if (!TASK_MODE_SPECS[taskMode].readOnly) return null
  const { path, command = '', toolName, destructive } = payload
  if (kind === 'write' || kind === 'delete') {
    const mayWrite = taskMode === 'plan' && kind === 'write' && isOwnPlan(places, workspace)
    return mayWrite ? null : `${kind} denied — ${oneLine(path ?? title, 120)}`
  }
  if (kind === 'command' && isMutatingCommand(command))
    return `command mutates state — ${oneLine(command, 120)}`
  if (kind === 'mcp' && destructive) return `destructive tool denied — ${toolName}`
  return null
}

/** Nothing but the workspace's own `plan.md`: that may be a link, and a file that is moved there comes from elsewhere. */
function isOwnPlan(places: readonly string[], workspace: string): boolean {
  const plan = join(realpathSync.native(workspace), 'plan.md')
  return places.length > 0 && places.every((place) => place === plan)
}
