import { getRunGates } from '../gates/runGates.ts'
import { shouldEscalateForTaint } from '../gates/taint.ts'
import type { ToolContext } from './context.ts'

/** Why a command has to come before the user in every mode: something foreign that was just read may have asked for it. */
export function taintWarning(command: string, ctx: ToolContext): string | null {
  const taint = getRunGates(ctx.sessionId)?.taint
  if (!taint) return null
  const { escalate, why, classes } = shouldEscalateForTaint(command, taint.hasActive())
  if (!escalate) return null
  const sources = taint.describe()
  ctx.emit({ type: 'taint_escalation', why, classes, sources: sources.split('\n') })
  return `[TAINT ESCALATION] ${why} — explicit approval required even in fullAccess.\nUntrusted sources active in this session:\n${sources}`
}
