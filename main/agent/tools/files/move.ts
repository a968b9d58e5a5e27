/*
 * Moves or renames one file or folder once the user has agreed. Both paths are resolved first,
 * then protected places, a missing source and an occupied destination are refused, and only then
 * is the question put. The disk is changed after a yes, and an error from that step comes back as
 * a failed outcome.
 */
import { cp, lstat, mkdir, rename, rm, stat } from 'node:fs/promises'
import { dirname } from 'node:path'
import { messageOf } from '../../../../shared/base/messageOf.ts'
import { errorCode } from '../../../services/files/errorCode.ts'
import { isInside } from '../../../services/files/roots.ts'
import { denied, fail, ok, type ToolArgs, type ToolContext, type ToolOutcome } from '../../toolkit/context.ts'
import { isInsideWorkspace, realWorkspace, resolveInWorkspace, writeTarget } from '../../toolkit/paths.ts'
import { isProtectedEntry, realEntry } from './protectedPaths.ts'

export async function movePath(args: ToolArgs, ctx: ToolContext): Promise<ToolOutcome> {
  const source = resolveInWorkspace(args.source, ctx)
  if (source === '') return fail('Missing required parameter: source')
  const dest = await writeTarget(args.dest, ctx)
  if (dest === '') return fail('Missing required parameter: dest')
  if (await isProtectedEntry(source, ctx)) return fail(`Refusing to move a protected path: ${source}`)

  // `stat` follows a link, so a link to nothing counts as a missing source; `isThere` uses
  // `lstat`, so the same link at the destination counts as taken.
  const found = await stat(source).catch(() => null)
  if (!found) return fail(`Source not found: ${source}`)
  const replaces = await isThere(dest)
  const taken = fail(`Destination already exists: ${dest} (pass overwrite:true to replace).`)
  if (replaces && args.overwrite !== true) return taken
  if (replaces && found.isDirectory())
    return fail(`Destination exists and is a directory cannot be replaced by a folder: ${dest}`)

  const isAllowed = await ctx.approve({
    kind: 'write',
    title: replaces ? 'Move (replace)' : 'Move / rename',
    detail: `${source}\n→ ${dest}`,
    payload: { path: dest, oldText: '', newText: `[moved from ${source}]` },
    writes: [source, dest],
    // A mode that allows writes in the workspace says nothing of files that are taken from elsewhere.
    ...(!ctx.fullAccess && !(await liesInWorkspace(source, ctx)) && { force: true }),
  })
  if (!isAllowed) return denied(ctx)
  // The place may have been filled while the user was deciding. The question spoke of no
  // replacement, so this refuses even with `overwrite:true`.
  if (!replaces && (await isThere(dest))) return taken
  try {
    await mkdir(dirname(dest), { recursive: true })
    await moveEntry(source, dest)
    return ok(`Moved: ${source} → ${dest}`)
  } catch (error) {
    return fail(`Move failed: ${messageOf(error)}`)
  }
}

const isThere = async (path: string): Promise<boolean> => (await lstat(path).catch(() => null)) !== null

async function liesInWorkspace(path: string, ctx: ToolContext): Promise<boolean> {
  if (!isInsideWorkspace(path, ctx)) return false
  // The name alone is not enough: `link/b.txt` lies in the workspace by name, yet its folder may
  // lead outside.
  return isInside(await realWorkspace(ctx), await realEntry(path))
}

/** Between two drives an entry is copied, and the source goes only when everything has arrived. */
async function moveEntry(source: string, dest: string): Promise<void> {
  try {
    await rename(source, dest)
  } catch (error) {
    // EXDEV is how `rename` refuses to cross file systems; other errors go up to `movePath`.
    if (errorCode(error) !== 'EXDEV') throw error
    // Without `verbatimSymlinks` a relative link would be rewritten to an absolute path into the
    // source, which the next step removes.
    await cp(source, dest, { recursive: true, verbatimSymlinks: true, preserveTimestamps: true })
    await rm(source, { recursive: true })
  }
}
