import { existsSync, renameSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { messageOf } from '../../../shared/base/messageOf.ts'
import { platform } from '../../platform/index.ts'
import { startPart } from '../files/part.ts'
import { logLine } from '../log/log.ts'

export const programFolder = (): string => dirname(platform().paths.resources())

/** What lies in here at a start is put in place by `bin/settleUpdate.js`, which also tells what is what. */
export const updateFolder = (): string => join(programFolder(), '.update')

/** At one stroke: half of a version must never be put in place. */
export function clearUpdates(): void {
  if (!existsSync(updateFolder())) return
  const part = startPart(updateFolder())
  try {
    renameSync(updateFolder(), part.path)
  } finally {
    part.clear()
  }
}

/** A version that has opened its window stays, and the one before it can go. */
export function keepVersion(): void {
  const [isNew, isBack] = ['previous', 'failed'].map((name) => existsSync(join(updateFolder(), name)))
  if (isBack) logLine('warn', 'update', 'the new version never opened its window: the one before is back')
  try {
    if (isNew || isBack) clearUpdates()
  } catch (error) {
    logLine('warn', 'update', `the version before could not be removed: ${messageOf(error)}`)
  }
}
