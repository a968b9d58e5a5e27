import { retryGuardTimeoutMs } from '../runLimits.ts'
import { detach } from './atWork.ts'
import { announceRetry, getSubagent, startSubagent } from './ledger.ts'
import { MAX_TURNS, workOff } from './standalone.ts'

/** Has a subagent of the ledger do its work once more, in a row of its own. */
export function retrySubagent(id: string): { ok: boolean; id?: string; error?: string } {
  const old = getSubagent(id.trim())
  if (!old) return { ok: false, error: 'NOT_FOUND' }
  const { label, role, description, prompt, workspace, sessionId, attempt, timeoutMs } = old
  const row = startSubagent({
    label,
    role,
    description,
    prompt,
    workspace,
    sessionId,
    total: old.total || MAX_TURNS,
    background: true,
    attempt: attempt + 1,
    ...(timeoutMs && { timeoutMs }),
  })
  announceRetry(row)
  const ms = timeoutMs || retryGuardTimeoutMs()
  detach(sessionId, async (signal) => {
    await workOff(row, { ms, who: `retry of ${label}`, signal })
  })
  return { ok: true, id: row.id }
}
