import { recallResult as recall } from '../../engine/context/recallVault.ts'
import { asString } from '../../toolkit/args.ts'
import { fail, ok, type ToolArgs, type ToolContext, type ToolOutcome } from '../../toolkit/context.ts'

const MAX_CHARS = 60_000

/** Brings back a result that was taken out of the conversation, or shortened in it. */
export async function recallResult(args: ToolArgs, { sessionId }: ToolContext): Promise<ToolOutcome> {
  const id = asString(args.id).trim()
  const found = recall(sessionId, id)
  if (!found)
    return fail(
      `No pruned result with id "${id}" — the handle may be expired or mistyped. Re-run the original tool if needed.`,
    )
  const { tool, content } = found
  return ok(`[recalled ${tool} — original ${content.length} chars]\n${content.slice(0, MAX_CHARS)}`)
}
