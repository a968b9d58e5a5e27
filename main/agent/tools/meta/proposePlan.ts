/*
 * Cleans and shortens a proposed plan, hands it to the onPlan callback and returns it as text
 * without waiting for an answer.
 */
import { planToText } from '../../engine/session/plans.ts'
import { asString } from '../../toolkit/args.ts'
import { fail, ok, type ToolArgs, type ToolContext, type ToolOutcome } from '../../toolkit/context.ts'

const MAX_TITLE = 200
const MAX_STEPS = 24
const MAX_RISKS = 12

/**
 * As the call returns before the user has decided, this sentence is what tells the model to hold
 * still.
 */
const WAIT =
  '[plan submitted for review — the user will approve autonomous execution, approve with per-edit confirmations, or send it back with feedback. Wait for their decision before making any changes.]'

/** Puts a plan before the user. Their decision comes later, and not to this call. */
export async function proposePlan(args: ToolArgs, { onPlan }: ToolContext): Promise<ToolOutcome> {
  const title = asString(args.title).trim().slice(0, MAX_TITLE)
  const steps = linesOf(args.steps).slice(0, MAX_STEPS)
  if (!title) return fail('Missing required parameter: title')
  if (steps.length === 0) return fail('steps must be a non-empty array of strings.')
  const plan = { title, steps, risks: linesOf(args.risks).slice(0, MAX_RISKS) }
  // Without a listener the plan is still returned as text.
  onPlan?.(plan)
  return ok(`${planToText(plan)}\n\n${WAIT}`)
}

/**
 * Something other than an array gives an empty list: an error for steps, but simply no risks.
 * Blank entries go before the callers cut, so they use up no places.
 */
const linesOf = (value: unknown): string[] =>
  Array.isArray(value) ? value.map((item) => asString(item).trim()).filter(Boolean) : []
