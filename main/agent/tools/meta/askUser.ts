/*
 * Hands a question with up to four choices to the user and returns the answer as text for the
 * model.
 */
import { asString } from '../../toolkit/args.ts'
import { fail, ok, type ToolArgs, type ToolContext, type ToolOutcome } from '../../toolkit/context.ts'

const MAX_CHOICES = 4

/** Puts a question to the user, and waits for what they say. */
export async function askUserTool(args: ToolArgs, { askUser }: ToolContext): Promise<ToolOutcome> {
  const question = asString(args.question).trim()
  if (!question) return fail('Missing required parameter: question')
  // Without somebody to ask, the call fails at once instead of waiting.
  if (!askUser)
    return fail(
      'ask_user is unavailable in this context (headless run). Make a reasonable assumption, state it, and continue.',
    )
  const choices = Array.isArray(args.choices) ? args.choices.map(asString).filter(Boolean) : []
  // Free text is allowed unless allow_text is exactly false; a blank answer counts as a dismissal.
  const answer = await askUser(question, choices.slice(0, MAX_CHOICES), args.allow_text !== false)
  return answer.trim()
    ? ok(`User's answer: ${answer}`)
    : ok('(user dismissed the question) — proceed with your best judgment and state the assumption.')
}
