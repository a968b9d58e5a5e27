/*
 * Applies a list of replacements to one file and saves the result in a single write. The edits
 * build on each other in memory, so the first that fails ends the call with nothing saved. Only
 * the final text is probed for syntax and shown for approval. Errors name the edit by its index,
 * so the model can correct that one and send the whole list again.
 */
import { basename } from 'node:path'
import { fail, ok, type ToolArgs, type ToolContext, type ToolOutcome } from '../../../toolkit/context.ts'
import { coreFail, fsFault } from '../../../toolkit/failures.ts'
import { stateAfter, writeApproved } from '../../../toolkit/files/writeApproved.ts'
import { writeTarget } from '../../../toolkit/paths.ts'
import { syntaxProbe } from '../../edit/syntaxProbe.ts'
import { applyEdits, type FailedEdit, MAX_EDITS } from './applyEdits.ts'
import { readEditable, refuseEdit } from './editable.ts'

const TOOL = 'multi_edit'

/** Several replacements in one file. */
export async function multiEdit(args: ToolArgs, ctx: ToolContext): Promise<ToolOutcome> {
  const path = await writeTarget(args.path, ctx)
  if (path === '')
    return fail('Missing required parameter: path. Re-emit the call with "path" set to the target file path.')
  // Anything but an array counts as no edits and gets the same answer as an empty list.
  const edits = Array.isArray(args.edits) ? args.edits : []
  if (edits.length === 0)
    return coreFail(
      TOOL,
      'edits must be a non-empty array',
      'pass edits: [{"old_string":"…","new_string":"…"}] with at least one replacement',
    )
  // The message spells out the number, so it has to change together with `MAX_EDITS`.
  if (edits.length > MAX_EDITS) return fail('Too many edits in one call (cap 40) — split into batches.')

  const file = await readEditable(path, ctx)
  if (file.problem) return refuseEdit(TOOL, file, path)

  const edited = applyEdits(file.text, edits)
  if (!edited.ok) return editFailure(edited, path)
  // Since only the end result is probed, an edit may leave the syntax broken as long as a later
  // one mends it.
  const probe = await syntaxProbe(path, edited.text, file.text)
  if (probe.error) return fail(`multi_edit blocked — ${probe.error}`)

  const result = await writeApproved(
    {
      title: `Multi-edit ${basename(path)}`,
      detail: `${path}\n${edits.length} replacement(s)`,
      payload: { path, oldText: file.text, newText: edited.text },
    },
    [{ path, before: file.text, after: edited.text }],
    ctx,
  )
  // Nothing was written in this case, and the refusal already is the answer to the call.
  if (result.refused) return result.refused
  const [fault] = result.faults
  if (fault) {
    const { what, fix } = fsFault(fault.error, path, 'write')
    return coreFail(
      TOOL,
      what,
      `${fix}; the destination must stay inside the workspace (or enable fullAccess)`,
      stateAfter(fault.error),
    )
  }
  // The notes list the edits that matched only with tolerance, so the model can see where its copy
  // differed from the file.
  const report = [`Applied ${edits.length} edit(s) to ${path} (atomic — single write).`, ...edited.notes]
  return ok([...report, ...(probe.warn ? [probe.warn] : [])].join('\n'))
}

/**
 * The index counts from zero, as in the array that the model sent: the second edit is `edits[1]`.
 */
function editFailure({ index, problem, reason, hint }: FailedEdit, path: string): ToolOutcome {
  const place = `edits[${index}]`
  if (problem === 'empty')
    return coreFail(
      TOOL,
      `${place}: old_string is required`,
      `copy old_string exactly from read_file output for ${path}, then re-emit the whole batch`,
    )
  if (problem === 'identical')
    return coreFail(
      TOOL,
      `${place}: old_string and new_string are identical`,
      `pass a different new_string for ${place} or remove that edit`,
    )
  // With a hint, the message names the file and shows the nearest lines; without one, the reason
  // from the replacement is passed on.
  const what = hint === null ? reason : `old_string not found in ${path}${hint}`
  return coreFail(
    TOOL,
    `${place}: ${what} (after applying earlier edits in this call; nothing was saved)`,
    `re-read ${path} with read_file and copy ${place}.old_string EXACTLY from the current content, then re-emit the whole batch once`,
  )
}
