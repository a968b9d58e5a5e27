/*
 * Turns a refused command into two records: a correction for the flows and a feedback note for the
 * user model. The run's `denied` flag lets one refusal per run through, and both records get the
 * command by way of withoutSecrets.
 */
import { messageOf } from '../../../../shared/base/messageOf.ts'
import { oneLine } from '../../../../shared/base/text.ts'
import type { ApprovalRequest } from '../../../../shared/run/run.ts'
import { flowsRecordCorrection } from '../../../services/flows/corrections.ts'
import { logLine } from '../../../services/log/log.ts'
import { withoutSecrets } from '../../../services/safety/credentials.ts'
import { recordFeedback } from '../../memory/userModel/learn.ts'
import { emitDNAEvent } from '../../memory/userModel/store.ts'
import type { Run } from '../run/run.ts'

/** Remembers the first command of a run that the user has turned down. */
export function learnFromDenial(run: Run, { title, payload }: ApprovalRequest): void {
  const { flags, settings } = run
  if (flags.denied || settings.dnaEnabled === false) return
  // Set before anything is recorded, so a failure below does not make a later denial in this run
  // count instead.
  flags.denied = true
  const command = payload.command ?? title
  flowsRecordCorrection('denied-command', command, withoutSecrets)
  try {
    // withoutSecrets may give null, and noteDenial then writes nothing.
    noteDenial(run, withoutSecrets(command))
  } catch (error) {
    logLine('warn', 'agent', `a denied command was not noted: ${messageOf(error)}`)
  }
}

function noteDenial({ user }: Run, command: string | null): void {
  if (!command) return
  // The agent must not take one refusal for a rule.
  const note = `User declined running "${oneLine(command, 120)}" once — single event, may be routine review, NOT a standing rule`
  // The two events go out only when feedback was really recorded.
  if (!recordFeedback('correction', note, 'one-time denial')) return
  emitDNAEvent('updated', { reason: 'feedback' })
  user.emit({ type: 'dna_updated', reason: 'feedback' })
}
