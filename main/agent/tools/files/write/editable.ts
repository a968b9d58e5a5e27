import { messageOf } from '../../../../../shared/base/messageOf.ts'
import { errorCode } from '../../../../services/files/errorCode.ts'
import { readText } from '../../../../services/files/readText.ts'
import type { ToolContext, ToolOutcome } from '../../../toolkit/context.ts'
import { coreFail, fsFault } from '../../../toolkit/failures.ts'
import { getGuard } from '../../../toolkit/files/readGuard.ts'

/** A file's text for an edit, or why it may not be edited. */
export type Editable = { problem: null; text: string } | Uneditable

type Uneditable =
  { problem: 'unreadable'; error: unknown } | { problem: 'binary' } | { problem: 'unread'; reason: string }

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

/** How the advice ends for each tool. */
const ADVICE = {
  edit_file: { retry: 'retry the edit', instead: 'instead of edit_file' },
  multi_edit: { retry: 'retry', instead: 'instead' },
}

/** What the model is told when the one file of a call may not be edited. `note` follows where the path may be wrong. */
export function refuseEdit(
  tool: keyof typeof ADVICE,
  file: Uneditable,
  path: string,
  note?: string,
): ToolOutcome {
  const { retry, instead } = ADVICE[tool]
  if (file.problem === 'unreadable') {
    const { what, fix } = fsFault(file.error, path, 'read')
    const advice = `call read_file on the exact path first (create it if it does not exist), then ${retry}`
    return coreFail(tool, what, errorCode(file.error) === 'EFBIG' ? fix : advice, note)
  }
  if (file.problem === 'binary')
    return coreFail(
      tool,
      `refusing to edit a binary file: ${path}`,
      `use a dedicated binary/data tool ${instead}`,
    )
  return coreFail(
    tool,
    file.reason.replace(/\.$/, ''),
    `call read_file on ${path} to refresh the read-before-edit ledger, then retry`,
  )
}
