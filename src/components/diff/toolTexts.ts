import { isRecord } from '../../../shared/base/isRecord.ts'
import { traitOf } from '../../../shared/tools/traits.ts'

export interface DiffTexts {
  oldText: string
  newText: string
}

/** What a call changes, as far as its arguments tell; the file itself is not looked at. */
export function diffTextsFromToolArgs(
  tool: string,
  args: Readonly<Record<string, unknown>>,
): DiffTexts | undefined {
  const { does } = traitOf(tool)
  if (does === 'create') return newFile(args.content)
  if (does !== 'edit') return undefined
  if (Array.isArray(args.edits)) return newFile(args.edits.reduce(applied, ''))
  const edit = editOf(args)
  return edit && edit.oldText !== edit.newText ? edit : undefined
}

function editOf(value: unknown): DiffTexts | undefined {
  if (!isRecord(value)) return undefined
  const { old_string: oldText, new_string: newText } = value
  return typeof oldText === 'string' && typeof newText === 'string' ? { oldText, newText } : undefined
}

const newFile = (text: unknown): DiffTexts | undefined =>
  typeof text === 'string' && text.trim() ? { oldText: '', newText: text } : undefined

/** An edit whose old text is not known yet shows as what it brings. */
function applied(text: string, value: unknown): string {
  const edit = editOf(value)
  if (!edit) return text
  // A function, because "$&" in a plain replacement text would not arrive as it is.
  return text.includes(edit.oldText) ? text.replace(edit.oldText, () => edit.newText) : text + edit.newText
}
