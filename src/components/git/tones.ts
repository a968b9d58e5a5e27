/*
 * Sorts a git status into one of four tones.
 */
import { isConflictStatus } from '../../../shared/workspace/git.ts'

export type ChangeTone = 'bad' | 'warn' | 'acc' | 'clay'

/** By what git calls the change. */
export function changeTone(status: string): ChangeTone {
  // Conflicts go first, before the first letter can decide. A rename, 'R', falls through to clay.
  if (isConflictStatus(status) || status.startsWith('D')) return 'bad'
  if (status.startsWith('M')) return 'warn'
  return status.startsWith('A') || status === '??' ? 'acc' : 'clay'
}
