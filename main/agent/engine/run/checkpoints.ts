import { messageOf } from '../../../../shared/base/messageOf.ts'
import type { Bilingual } from '../../../../shared/run/vocabulary.ts'
import { readField } from '../../../../shared/settings/field.ts'
import { fields } from '../../../../shared/settings/fields.ts'
import { create } from '../../../services/checkpoints/index.ts'
import { isDiskFull } from '../../../services/files/errorCode.ts'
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
  run.checkpoint ??= take(run, 'before-agent-edit').then((failure) => {
    if (failure !== null) run.sink.notice('checkpoint', noCheckpoint(failure))
  })
  await run.checkpoint
}

function noCheckpoint(failure: unknown): Bilingual {
  const isFull = isDiskFull(failure)
  return {
    en: `No checkpoint could be made${isFull ? ': the disk is full' : ''}. What I change now cannot be taken back with one.`,
    ar: `تعذّر إنشاء نقطة تحقق${isFull ? ': القرص ممتلئ' : ''}. ما أغيّره الآن لا يمكن التراجع عنه بواسطتها.`,
  }
}

/** At the end of every run, for the next one of its session. */
export function rememberWrites({ params, flags }: Run): void {
  if (flags.wrote) changed.set(params.sessionId, true)
}

/**
 * Without a checkpoint the run goes on: the user has asked for the work, not for the copy. Returns why there is none,
 * and null when there is one or none is wanted.
 */
async function take({ settings, workspace, params }: Run, label: string): Promise<unknown> {
  if (!readField(fields.checkpoints, settings)) return null
  try {
    await create(workspace, label, params.sessionId)
    return null
  } catch (error) {
    logLine('warn', 'agent', `no checkpoint "${label}": ${messageOf(error)}`)
    return error
  }
}
