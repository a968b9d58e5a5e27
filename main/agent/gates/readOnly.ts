import { realpathSync } from 'node:fs'
import { join } from 'node:path'
import { oneLine } from '../../../shared/base/text.ts'
import type { ApprovalRequest } from '../../../shared/run/run.ts'
import type { Bilingual, TaskMode } from '../../../shared/run/vocabulary.ts'
import { isMutatingCommand } from '../../services/safety/mutating.ts'
import { TASK_MODE_SPECS } from '../prompts/taskModes.ts'

/** What a task mode has against a request whose changes land at these places; null when nothing. */
export function readOnlyRule(
  taskMode: TaskMode,
  workspace: string,
  { kind, title, payload }: ApprovalRequest,
  places: readonly string[],
): Bilingual | null {
  if (!TASK_MODE_SPECS[taskMode].readOnly) return null
  const { path, command = '', toolName, destructive } = payload
  if (kind === 'write' || kind === 'delete') {
    const mayWrite = taskMode === 'plan' && kind === 'write' && isOwnPlan(places, workspace)
    if (mayWrite) return null
    const what = oneLine(path ?? title, 120)
    return { en: `${kind} denied — ${what}`, ar: `${kind === 'delete' ? 'لا حذف' : 'لا كتابة'} — ${what}` }
  }
  if (kind === 'command' && isMutatingCommand(command)) {
    const what = oneLine(command, 120)
    return { en: `command mutates state — ${what}`, ar: `هذا الأمر يغيّر شيئاً — ${what}` }
  }
  if (kind === 'mcp' && destructive)
    return { en: `destructive tool denied — ${toolName}`, ar: `هذه الأداة قد تتلف شيئاً — ${toolName}` }
  return null
}

/** Nothing but the workspace's own `plan.md`: that may be a link, and a file that is moved there comes from elsewhere. */
function isOwnPlan(places: readonly string[], workspace: string): boolean {
  const plan = join(realpathSync.native(workspace), 'plan.md')
  return places.length > 0 && places.every((place) => place === plan)
}
