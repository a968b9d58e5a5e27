import { isRecord } from '../../../../../shared/base/isRecord.ts'
import { asString } from '../../../toolkit/args.ts'
import { closestLineHint } from '../../edit/closestLine.ts'
import { tolerantReplace } from '../../edit/replace.ts'

/** The most edits that a call may have for one file. */
export const MAX_EDITS = 40

export interface EditedText {
  ok: true
  text: string
  /** A line for each edit whose text was not found literally. */
  notes: string[]
}

export interface FailedEdit {
  ok: false
  index: number
  problem: 'empty' | 'identical' | 'unmatched'
  reason: string
  /** The nearest lines, when the text is not there; null when something else was wrong. */
  hint: string | null
}

/** Makes the replacements one after another, each in what the ones before have left. The first failure ends it. */
export function applyEdits(original: string, edits: readonly unknown[]): EditedText | FailedEdit {
  let text = original
  const notes: string[] = []
  for (const [index, edit] of edits.entries()) {
    const fields = isRecord(edit) ? edit : {}
    const [oldString, newString] = [asString(fields.old_string), asString(fields.new_string)]
    const failed = { ok: false, index, reason: '', hint: null } as const
    if (oldString === '') return { ...failed, problem: 'empty' }
    if (oldString === newString) return { ...failed, problem: 'identical' }
    const result = tolerantReplace(text, oldString, newString, fields.replace_all === true)
    if (!result.ok) {
      const { error: reason } = result
      return { ...failed, problem: 'unmatched', reason, hint: missHint(reason, text, oldString) }
    }
    if (result.method !== 'exact') notes.push(`edits[${index}] matched with ${result.method} tolerance`)
    text = result.updated
  }
  return { ok: true, text, notes }
}

/** The nearest lines, when a replacement failed because its text is not in the file; null after other failures. */
export function missHint(reason: string, text: string, oldString: string): string | null {
  return reason.startsWith('old_string not found') ? closestLineHint(text, oldString) : null
}
