/*
 * Adds, lists and removes the pinned notes of one session, with the action argument choosing among
 * them. The pins are held by the pins module under the session id; nothing is kept here.
 */
import { addPin, clearPins, listPins, type Pin, removePin } from '../../engine/context/pins.ts'
import { asString } from '../../toolkit/args.ts'
import { fail, ok, type ToolArgs, type ToolContext, type ToolOutcome } from '../../toolkit/context.ts'

/** Notes that the model keeps before its eyes for the rest of the session. */
export async function pinContext(args: ToolArgs, { sessionId }: ToolContext): Promise<ToolOutcome> {
  const text = word(args.text)
  const id = word(args.id)
  switch (word(args.action).toLowerCase()) {
    case 'list':
      // An empty list joins to an empty string, which gives way to the sentence.
      return ok(listPins(sessionId).map(lineOf).join('\n') || 'No pinned context.')
    case 'remove':
      return removePin(sessionId, id) ? ok(`Removed ${id}`) : fail(`No pin ${id}`)
    case 'clear':
      clearPins(sessionId)
      return ok('Pinned context cleared.')
    // Every other action, a missing one included, adds a pin, so the text is required only here.
    default:
      if (text === '') return fail('Missing required parameter: text')
      return ok(
        `Pinned ${addPin(sessionId, text, word(args.label))}; it is now re-injected into the system prompt each turn.`,
      )
  }
}

const word = (value: unknown): string => asString(value).trim()

/**
 * The cut shortens the listing and leaves the pin as it is.
 */
const lineOf = ({ id, label, text }: Pin): string => `${id} [${label ?? 'note'}] ${text.slice(0, 200)}`
