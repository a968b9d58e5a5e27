import { type PermissionMode, TASK_MODES, type TaskMode } from '../../../../shared/run/vocabulary.ts'
import { perSession } from '../../../services/perSession.ts'

const taskModes = perSession<TaskMode>()
const overrides = perSession<PermissionMode>()

/** Stays until it is set again. Anything but a task mode's name means "build". Returns what holds now. */
export function setSessionTaskMode(sessionId: string, mode: unknown): TaskMode {
  const taskMode = TASK_MODES.find((name) => name === mode) ?? 'build'
  if (sessionId !== '') taskModes.set(sessionId, taskMode)
  return taskMode
}

export const getSessionTaskMode = (sessionId: string): TaskMode => taskModes.get(sessionId) ?? 'build'

/** The permission mode that an approved plan has given the session: at once for a run that is working. */
export const getPermissionOverride = (sessionId: string): PermissionMode | undefined =>
  overrides.get(sessionId)

/** The same for a run that begins. It serves one run, so it is gone after this. */
export function takePermissionOverride(sessionId: string): PermissionMode | undefined {
  const override = overrides.get(sessionId)
  overrides.delete(sessionId)
  return override
}

export function setPermissionOverride(sessionId: string, mode: PermissionMode | null): void {
  if (mode) overrides.set(sessionId, mode)
  else overrides.delete(sessionId)
}
