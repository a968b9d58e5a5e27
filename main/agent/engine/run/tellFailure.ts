import { logLine } from '../../../services/log/log.ts'
import { ProviderHttpError } from '../../providers/errors.ts'
import { failureCode, friendlyError } from '../errors.ts'
import type { Run } from './run.ts'

/** Tells the user in one sentence why the run has failed, and the log what really went wrong. Returns the sentence. */
export function tellFailure({ sink, params }: Run, failure: unknown): string {
  const message = friendlyError(failure, params.model)
  // A provider's error explains itself. Any other may be a fault of ours, and then the place counts.
  const place = failure instanceof Error && !(failure instanceof ProviderHttpError) ? failure.stack : null
  logLine('warn', 'agent', `a run failed: ${place ?? failure}`)
  sink.sendError(message, failureCode(failure))
  return message
}
