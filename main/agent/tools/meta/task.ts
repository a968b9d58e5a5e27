/*
 * Looks up a specialist and runs it in one of two ways: awaited, with its answer cut to MAX_ANSWER
 * characters, or in the background, where the tool returns at once and the result comes later as a
 * message.
 */
import { getAgent } from '../../prompts/specialists.ts'
import { asString } from '../../toolkit/args.ts'
import { fail, ok, type ToolArgs, type ToolContext, type ToolOutcome } from '../../toolkit/context.ts'

const MAX_ANSWER = 12_000

/** Hands a part of the work to a specialist. */
export async function taskTool(args: ToolArgs, ctx: ToolContext): Promise<ToolOutcome> {
  const { runSubagent, runSubagentBackground } = ctx
  if (!runSubagent) return fail('Subagent execution is unavailable in this context.')
  // An empty agent name falls back to 'general' and an empty description to 'task'; only the
  // prompt is required.
  const { id, name } = getAgent(asString(args.agent) || 'general')
  const description = asString(args.description) || 'task'
  const prompt = asString(args.prompt)
  if (!prompt) return fail('Missing required parameter: prompt')
  // Only the boolean true starts a background run; the string "true" is waited for.
  if (args.background !== true) {
    const answer = await runSubagent(id, description, prompt)
    return ok(`[${name}]\n${answer.slice(0, MAX_ANSWER)}`)
  }
  if (!runSubagentBackground)
    return fail('Background subagents are unavailable in this context (no active run host).')
  runSubagentBackground(id, description, prompt)
  return ok(
    `[${name}] launched in the BACKGROUND. The result will arrive as a background_done message — do NOT wait for it and do NOT re-delegate the same task; continue your own work.`,
  )
}
