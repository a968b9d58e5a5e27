import { messageOf } from '../../../../../shared/base/messageOf.ts'
import { readText } from '../../../../services/files/readText.ts'
import type { ToolContext } from '../../../toolkit/context.ts'
import { getGuard } from '../../../toolkit/files/readGuard.ts'

/** A file's text for an edit, or why it may not be edited. */
export type Editable =
  | { problem: null; text: string }
  | { problem: 'unreadable'; error: unknown }
  | { problem: 'binary' }
  | { problem: 'unread'; reason: string }

export async function readEditable(path: string, ctx: ToolContext): Promise<Editable> {
  try {
    const { text, isEditable } = await readText(path)
    return isEditable ? guarded(path, text, ctx) : { problem: 'binary' }
  } catch (error) {
    return { problem: 'unreadable', error }
  }
}

function guarded(path: string, text: string, ctx: ToolContext): Editable {
  try {
    getGuard(ctx.sessionId).assertEditable(path, text)
    return { problem: null, text }
  } catch (error) {
    return { problem: 'unread', reason: messageOf(error) }
  }
}
