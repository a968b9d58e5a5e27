/*
 * Saves, lists and restores checkpoints of the workspace's files, and puts the results into text
 * for the model. The ids shown by saving and listing are what a restore takes. Only the restore
 * asks for approval, and it looks the checkpoint up first, so that the request can name its label
 * and time.
 */
import { messageOf } from '../../../../shared/base/messageOf.ts'
import { create, list, restore } from '../../../services/checkpoints/index.ts'
import { noteTurnFileWrite } from '../../../services/turnWrites.ts'
import { asString } from '../../toolkit/args.ts'
import { denied, fail, ok, type ToolArgs, type ToolContext, type ToolOutcome } from '../../toolkit/context.ts'

const MAX_LABEL = 120
const SHOWN_UNCOVERED = 10

/** Keeps the files of the workspace as they are now. */
export async function checkpointSave(args: ToolArgs, ctx: ToolContext): Promise<ToolOutcome> {
  // Cut to 120 characters; a blank label becomes "manual".
  const label = asString(args.label).trim().slice(0, MAX_LABEL) || 'manual'
  try {
    const { id, kind, fileCount, uncovered } = await create(ctx.workspace, label, ctx.sessionId)
    // For a shadow commit the count is of files that differ from HEAD, otherwise of files copied.
    const held =
      kind === 'shadow'
        ? `shadow commit, ${fileCount} files differ from HEAD`
        : `copies of ${fileCount} files`
    return ok(`Saved checkpoint ${id} "${label}" (${held}).${uncoveredNote(uncovered)}`)
  } catch (error) {
    return fail(`checkpoint_save failed: ${messageOf(error)}`)
  }
}

export async function checkpointList(_args: ToolArgs, ctx: ToolContext): Promise<ToolOutcome> {
  try {
    const lines = (await list(ctx.workspace)).map(
      ({ id, label, at, fileCount }) => `${id}  ${label}  ${new Date(at).toISOString()}  ${fileCount} files`,
    )
    // An empty list joins to an empty string, which brings up the hint instead.
    return ok(lines.join('\n') || 'No checkpoints saved for this workspace yet. Use checkpoint_save first.')
  } catch (error) {
    return fail(`checkpoint_list failed: ${messageOf(error)}`)
  }
}

/** Puts the files back as a checkpoint holds them. Asks, because it writes over whatever stands there now. */
export async function checkpointRestore(args: ToolArgs, ctx: ToolContext): Promise<ToolOutcome> {
  const { workspace } = ctx
  const id = asString(args.id).trim()
  if (id === '') return fail('checkpoint_restore needs an id (see checkpoint_list).')
  // Ids must match exactly; an unknown one is answered without asking the user.
  const found = (await list(workspace)).find((checkpoint) => checkpoint.id === id)
  if (!found) return notRestored(id, 'CHECKPOINT_NOT_FOUND')

  const detail = `[the files of checkpoint "${found.label}", ${new Date(found.at).toISOString()}]`
  // The old text stays empty, and the description stands in for the contents that will be written.
  const payload = { path: workspace, oldText: '', newText: detail }
  if (!(await ctx.approve({ kind: 'write', title: 'Restore checkpoint', detail, payload })))
    return denied(ctx)
  try {
    const { restored, skipped, commit, uncovered } = await restore(workspace, id)
    // Noted only after the restore went through, so a refusal or an error leaves no write on
    // record for the turn.
    noteTurnFileWrite(ctx.sessionId)
    // A negative count is shown as "all files" and not as a number.
    const files = restored < 0 ? 'all files' : `${restored} file(s)`
    const from = commit ? `, shadow commit ${commit}` : ''
    const note = uncoveredNote(uncovered)
    return ok(`Restored checkpoint ${id}: ${files} restored, ${skipped} skipped${from}.${note}`)
  } catch (error) {
    return notRestored(id, messageOf(error))
  }
}

const notRestored = (id: string, reason: string): ToolOutcome =>
  fail(
    `checkpoint_restore: no checkpoint with id "${id}" (${reason}). Fix: call checkpoint_list to get a valid id, then re-emit with "id" set to that exact value.`,
  )

/** A repository inside the workspace, or a file that is too large. */
function uncoveredNote(uncovered: readonly string[] = []): string {
  if (uncovered.length === 0) return ''
  // Of 12 paths, 10 are named and an ellipsis stands for the rest.
  const more = uncovered.length > SHOWN_UNCOVERED ? ', …' : ''
  return `\nNot held by it, and left as they are by a restore: ${uncovered.slice(0, SHOWN_UNCOVERED).join(', ')}${more}`
}
