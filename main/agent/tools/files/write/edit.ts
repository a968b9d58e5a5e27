/*
 * Replaces one piece of text in a file, or each place where it stands if `replace_all` is true.
 * The new text is worked out and probed for syntax in memory, and only then goes to the approved
 * write. Each step before that can end the call with advice for the model, and the file stays as
 * it was. After a successful write the answer gives the lines, any tolerance used in matching, a
 * warning from the probe and a note from the code index.
 */
import { editNote } from '../../../code/index/client.ts'
import { asString } from '../../../toolkit/args.ts'
import { fail, ok, type ToolArgs, type ToolContext, type ToolOutcome } from '../../../toolkit/context.ts'
import { coreFail } from '../../../toolkit/failures.ts'
import { writeApproved } from '../../../toolkit/files/writeApproved.ts'
import { pathResolveNote, writeTarget } from '../../../toolkit/paths.ts'
import { type Replaced, tolerantReplace } from '../../edit/replace.ts'
import { syntaxProbe } from '../../edit/syntaxProbe.ts'
import { missHint } from './applyEdits.ts'
import { readEditable, refuseEdit } from './editable.ts'
import { writeFailure } from './write.ts'

const TOOL = 'edit_file'

export async function editFile(args: ToolArgs, ctx: ToolContext): Promise<ToolOutcome> {
  const path = await writeTarget(args.path, ctx)
  if (path === '')
    return fail('Missing required parameter: path. Re-emit the call with "path" set to the target file path.')
  const [oldString, newString] = [asString(args.old_string), asString(args.new_string)]
  // Checked before the file is read, since these two mistakes show in the arguments alone.
  if (oldString === '')
    return coreFail(
      TOOL,
      'old_string is required (nothing to match)',
      'pass old_string: "…" copied exactly from read_file, plus the new_string replacement',
    )
  if (oldString === newString)
    return coreFail(
      TOOL,
      'old_string and new_string are identical (no change requested)',
      'pass a different new_string, or omit the call if the file is already correct',
    )

  const file = await readEditable(path, ctx)
  const note = pathResolveNote(args.path, path, ctx)
  if (file.problem) return refuseEdit(TOOL, file, path, note)

  const { text } = file
  const edit = tolerantReplace(text, oldString, newString, args.replace_all === true)
  // A hint exists only when the text was not found. Other failures, such as an ambiguous match,
  // keep their own message and get advice on adding context.
  if (!edit.ok) {
    const hint = missHint(edit.error, text, oldString)
    return hint === null
      ? coreFail(
          TOOL,
          edit.error,
          `re-read ${path} with read_file and copy old_string exactly (or include more unique context / set replace_all=true), then retry`,
        )
      : coreFail(
          TOOL,
          `old_string not found in ${path}${hint}`,
          `re-read ${path} with read_file and copy old_string EXACTLY from the current content (include unique surrounding lines if needed), then retry once`,
        )
  }
  // Gets the old text as well as the new one. An error blocks the edit before approval is asked
  // for; a warning only joins the answer.
  const probe = await syntaxProbe(path, edit.updated, text)
  if (probe.error) return fail(`edit_file blocked — ${probe.error}`)

  const lines = linesOf(edit)
  const span = changedSpan(edit, newString)
  const result = await writeApproved(
    {
      title: 'Edit file',
      detail: `Edit ${path} (lines ${lines})`,
      payload: { path, oldText: text, newText: edit.updated },
    },
    [{ path, before: text, after: edit.updated, span }],
    ctx,
  )
  // A refusal is a finished answer, while a fault is an error from the write itself. One file was
  // sent, so the first fault is enough.
  if (result.refused) return result.refused
  const [fault] = result.faults
  if (fault) return writeFailure(TOOL, fault.error, path, 'write', note)
  const tolerance = edit.method === 'exact' ? '' : ` [matched with ${edit.method} tolerance]`
  const warning = probe.warn ? `\n${probe.warn}` : ''
  const reach = await editNote({ ...span, workspace: ctx.workspace, path, text: edit.updated })
  return ok(
    `Edited ${edit.occurrences} occurrence(s) in ${path} (lines ${lines})${tolerance}${warning}${reach}`,
  )
}

/**
 * Without an end line the start stands for both: 4 gives `4`, and 4 with 6 gives `4–6`.
 */
function linesOf({ startLine, endLine = startLine }: Replaced): string {
  return endLine > startLine ? `${startLine}–${endLine}` : `${startLine}`
}

/** The lines in the new text; with several places, everything from the first one on. */
function changedSpan({ startLine, occurrences, updated }: Replaced, newString: string) {
  const length = (occurrences > 1 ? updated : newString).split('\n').length
  return { start: startLine, end: occurrences > 1 ? length : startLine + length - 1 }
}
