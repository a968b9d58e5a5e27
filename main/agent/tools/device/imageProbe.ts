/*
 * Reports the format, pixel dimensions and byte size of an image file. The checks go from cheap to
 * costly: the file's status, then its size, then reading and parsing it. File system errors end in
 * the catch block, while bytes that cannot be parsed come back as null and get an answer of their
 * own.
 */
import { readFile, stat } from 'node:fs/promises'
import { imageSize } from 'image-size'
import { formatBytes } from '../../../../shared/base/formatBytes.ts'
import { fail, ok, type ToolArgs, type ToolContext, type ToolOutcome } from '../../toolkit/context.ts'
import { coreFail, fsFault } from '../../toolkit/failures.ts'
import { resolveInWorkspace } from '../../toolkit/paths.ts'

const MAX_BYTES = 64 * 1024 * 1024

export async function imageProbe(args: ToolArgs, ctx: ToolContext): Promise<ToolOutcome> {
  const path = resolveInWorkspace(args.path, ctx)
  if (path === '') return fail('Missing required parameter: path')
  try {
    const found = await stat(path)
    // A device never ends, and a pipe keeps its reader waiting.
    if (!found.isFile()) return fail(`image_probe: not a file: ${path}`)
    const { size } = found
    // The whole file is read into memory next, so the limit has to be tested first. Exactly
    // 67,108,864 bytes still pass.
    if (size > MAX_BYTES)
      return fail(`image_probe: too large (${formatBytes(size)}; max ${formatBytes(MAX_BYTES)}): ${path}`)
    const picture = sizeOf(await readFile(path))
    if (!picture)
      return fail(
        `image_probe: ${path} is no image of a known format (PNG, JPEG, GIF, WebP, BMP, ICO, TIFF, SVG).`,
      )
    const { type = 'unknown', width, height } = picture
    return ok(
      `${path}\nformat: ${type.toUpperCase()}\npixels: ${width}×${height}\nsize: ${formatBytes(size)} (${size} bytes)`,
    )
  } catch (error) {
    const { what, fix } = fsFault(error, path, 'read')
    return coreFail('image_probe', what, fix)
  }
}

/**
 * The library throws on bytes it does not recognise. Caught here, that is not mistaken for a
 * failed read by the caller's catch block.
 */
function sizeOf(bytes: Buffer) {
  try {
    return imageSize(bytes)
  } catch {
    return null
  }
}
