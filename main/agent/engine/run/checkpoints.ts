import { messageOf } from '../../../../shared/base/messageOf.ts'
import { readField } from '../../../../shared/settings/field.ts'
import { fields } from '../../../../shared/settings/fields.ts'
import { create } from '../../../services/checkpoints/index.ts'
import { logLine } from '../../../services/log/log.ts'
import { perSession } from '../../../services/perSession.ts'
import type { Run } from './run.ts'

/** The sessions whose last run may have changed files. */
const changed = perSession<true>()

/** Keeps the files as the last run has left them, with whatever the user has done to them since. */
export async function checkpointBeforeTurn(run: Run): Promise<void> {
  const { sessionId, task } = run.params
  if (changed.delete(sessionId) && task === 'chat') await take(run, 'before-turn')
}

/** Once a run. A write that is allowed meanwhile waits too, or it would be part of what is kept. */
export async function checkpointBeforeWrite(run: Run): Promise<void> {
  run.checkpoint ??= take(run, 'before-agent-edit')
  await run.checkpoint
}

/** At the end of every run, for the next one of its session. */
export function rememberWrites({ params, flags }: Run): void {
  if (flags.wrote) changed.set(params.sessionId, true)
}

/** Without a checkpoint the run goes on: the user has asked for the work, not for the copy. */
async function take({ settings, workspace, params }: Run, label: string): Promise<void> {
  if (!readField(fields.checkpoints, settings)) return
  try {
    await create(workspace, label, params.sessionId)
  } catch (error) {
    logLine('warn', 'agent', `no checkpoint "${label}": ${messageOf(error)}`)
  }
}
