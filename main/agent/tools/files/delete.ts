/*
 * Deletes a file or a folder, either into the system trash or for good. A missing, protected or
 * unknown path and an absent trash are turned down first, so approval is asked only for what can
 * be attempted, and nothing is removed before it is given.
 */
import { lstat, rm } from 'node:fs/promises'
import { counted } from '../../../../shared/base/counted.ts'
import { messageOf } from '../../../../shared/base/messageOf.ts'
import { device } from '../../../services/device.ts'
import { denied, fail, ok, type ToolArgs, type ToolContext, type ToolOutcome } from '../../toolkit/context.ts'
import { resolveInWorkspace } from '../../toolkit/paths.ts'
import { isProtectedEntry } from './protectedPaths.ts'

export async function deletePath(args: ToolArgs, ctx: ToolContext): Promise<ToolOutcome> {
  const path = resolveInWorkspace(args.path, ctx)
  if (path === '') return fail('Missing required parameter: path')
  if (await isProtectedEntry(path, ctx)) return fail(`Refusing to delete a protected path: ${path}`)
  // Looks at a link itself, so one whose target is gone is still found.
  const found = await lstat(path).catch(() => null)
  if (!found) return fail(`Not found: ${path}`)
  // Only a literal false deletes for good; a missing value or the text "false" still means the
  // trash.
  const toTrash = args.trash !== false
  const desktop = device()
  if (toTrash && !desktop)
    return fail(
      `Delete failed: the system trash is not available here, and nothing was deleted: ${path}\nFix: pass trash:false to delete it permanently.`,
    )

  const kind = found.isDirectory() ? 'folder' : counted('# byte|# bytes', found.size)
  const isAllowed = await ctx.approve({
    kind: 'delete',
    title: toTrash ? 'Delete (to trash)' : 'Delete permanently',
    detail: `${path}\n${kind} → ${toTrash ? 'move to trash' : 'PERMANENTLY delete'}`,
    payload: { path, command: `${toTrash ? 'trash' : 'rm'} ${path}` },
  })
  if (!isAllowed) return denied(ctx)

  if (toTrash && desktop) {
    const done = await desktop.trashItem(path)
    return done.ok ? ok(`Moved to trash: ${path}`) : fail(`Delete failed: ${done.error}`)
  }
  try {
    // Folders need `recursive`. With `force`, a path that vanished while approval was pending
    // counts as deleted.
    await rm(path, { recursive: true, force: true })
    return ok(`Deleted: ${path}`)
  } catch (error) {
    return fail(`Delete failed: ${messageOf(error)}`)
  }
}
