/*
 * Gives the model a picture as JSON with a base64 data URL. The checks on the path come first,
 * then the approval, and only after that are the file's size and bytes read. The name merely
 * admits a file; its contents decide the type that is reported.
 */
import { readFile, stat } from 'node:fs/promises'
import { extname, isAbsolute } from 'node:path'
import { messageOf } from '../../../../shared/base/messageOf.ts'
import { imageTypeOf, pictureTypeOf } from '../../providers/wire/images.ts'
import { asString } from '../../toolkit/args.ts'
import { denied, fail, ok, type ToolArgs, type ToolContext, type ToolOutcome } from '../../toolkit/context.ts'
import { expandTilde, isInsideWorkspace, resolveInWorkspace } from '../../toolkit/paths.ts'
import { approveReadPath } from '../../toolkit/secrets.ts'

const IMAGE_MAX_BYTES = 6 * 1024 * 1024

export async function readImage(args: ToolArgs, ctx: ToolContext): Promise<ToolOutcome> {
  const asked = asString(args.path).trim()
  if (asked === '')
    return fail(
      'read_image: Missing required parameter: path. Re-emit with "path" set to the image file path (absolute, ~/…, or workspace-relative).',
    )
  const path = resolveInWorkspace(asked, ctx)
  // Only relative paths are bound to the workspace: `../a.png` may be refused here, while the same
  // file given absolutely or with ~ goes on to the approval.
  if (!isAbsolute(expandTilde(asked)) && !isInsideWorkspace(path, ctx))
    return fail(
      `read_image: relative path "${asked}" escapes the workspace. Fix: pass an absolute path, a ~/… path, or a path INSIDE the workspace (relative paths resolve against it).`,
    )
  if (!imageTypeOf(path))
    return fail(
      `read_image: unsupported image type "${extname(path).slice(1).toLowerCase() || '(none)'}". Supported: png, jpg, jpeg, gif, webp. Fix: point "path" at one of those formats, or use image_probe / a dedicated data tool for other binaries.`,
    )
  // What a link shows as a picture may be a key, which the model could read from the answer.
  if (!(await approveReadPath(path, ctx, 'read_image'))) return denied(ctx)
  try {
    const found = await stat(path)
    if (!found.isFile())
      return fail(`read_image: not a file: ${path}. Fix: pass the path of an image FILE (not a directory).`)
    // Checked before reading, so that an oversized file is never loaded. Exactly 6291456 bytes
    // still pass, and base64 turns them into 8388608 characters.
    if (found.size > IMAGE_MAX_BYTES)
      return fail(
        `read_image: image too large (${found.size} bytes; max ${IMAGE_MAX_BYTES}): ${path}\nFix: downscale the image (image_edit action "resize") or use image_probe for metadata instead.`,
      )
    const bytes = await readFile(path)
    // Goes by the bytes, so a text renamed to .png is turned away below.
    const mime = pictureTypeOf(bytes)
    if (!mime)
      return fail(
        `read_image: ${path} holds no picture, whatever its name says. Fix: use read_file for a text, or point "path" at a real image.`,
      )
    const dataUrl = `data:${mime};base64,${bytes.toString('base64')}`
    // The path goes back as it was asked for, not as it was resolved.
    return ok(JSON.stringify({ ok: true, path: asked, mime, dataUrl }))
  } catch (error) {
    return fail(
      `read_image: cannot access ${path}: ${messageOf(error)}\nFix: verify the exact path with fs_browse or list_dir and check read permissions, then retry.`,
    )
  }
}
