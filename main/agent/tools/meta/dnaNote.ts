/*
 * Takes one note about the user, filters it, asks if need be and records it in the user model.
 * What learnable returns is used from then on, so the text in the question is the very text that
 * is stored and repeated in the answer.
 */
import { messageOf } from '../../../../shared/base/messageOf.ts'
import { oneLine } from '../../../../shared/base/text.ts'
import { learnable } from '../../memory/learnable.ts'
import { recordAgentNote } from '../../memory/userModel/learn.ts'
import { asString } from '../../toolkit/args.ts'
import { denied, fail, ok, type ToolArgs, type ToolContext, type ToolOutcome } from '../../toolkit/context.ts'
import { mayKeep } from './mayKeep.ts'
import { NOT_KEPT } from './remember.ts'

/** Records what the user likes, corrects or always does, in the model that every later session is shown. */
export async function dnaNote(args: ToolArgs, ctx: ToolContext): Promise<ToolOutcome> {
  const content = oneLine(asString(args.note))
  if (content === '') return fail('Missing required parameter: note')
  const note = learnable(content)
  if (!note) return fail(NOT_KEPT)
  // A blank kind becomes "preference"; other words are passed on without being checked against a
  // list.
  const kind = asString(args.kind).trim().toLowerCase() || 'preference'
  if (!(await mayKeep(ctx, 'Remember about you', { newText: note }))) return denied(ctx)
  try {
    // When nothing new was recorded, the call still succeeds, but returns before the event.
    if (!recordAgentNote(kind, note)) return ok('[dna: already recorded recently — no change]')
  } catch (error) {
    return fail(`dna_note failed: ${messageOf(error)}`)
  }
  ctx.emit({ type: 'dna_updated', reason: 'note' })
  return ok(`[dna recorded: ${kind}] "${note}" — I will adapt to this in future sessions.`)
}
