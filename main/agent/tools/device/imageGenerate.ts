/*
 * Makes an image from a text prompt and stores it as a file. Arguments and destination are settled
 * first, so a bad request ends before the image service is called. Generation and writing then
 * happen inside the callback given to writeMade, and the library is told last. The byte count
 * leaves the callback through a local variable, so it means something only once writeMade has
 * reported no failure.
 */
import { writeFile } from 'node:fs/promises'
import { extname } from 'node:path'
import { formatBytes } from '../../../../shared/base/formatBytes.ts'
import { oneLine } from '../../../../shared/base/text.ts'
import { noteLibraryItem } from '../../../services/library/library.ts'
import { getSettings } from '../../../services/settings/store.ts'
import { BUILDER_PATH_KEYS, builderArg, resolveBuilderWritePath } from '../../documents/destination.ts'
import { generateImage } from '../../providers/generateImage.ts'
import { asString } from '../../toolkit/args.ts'
import { fail, ok, type ToolArgs, type ToolContext, type ToolOutcome } from '../../toolkit/context.ts'
import { writeMade } from '../../toolkit/files/writeMade.ts'

const [WIDE, SQUARE, TALL] = ['1536x1024', '1024x1024', '1024x1536']
const SIZES: Record<string, string> = {
  landscape: WIDE,
  wide: WIDE,
  square: SQUARE,
  icon: SQUARE,
  portrait: TALL,
}
const FORMATS: Record<string, 'png' | 'jpeg' | 'webp'> = {
  '.png': 'png',
  '.jpg': 'jpeg',
  '.jpeg': 'jpeg',
  '.webp': 'webp',
}

export async function imageGenerate(args: ToolArgs, ctx: ToolContext): Promise<ToolOutcome> {
  if (ctx.denyHint) return fail(`Blocked: ${ctx.denyHint}`)
  const prompt = asString(args.prompt).trim()
  if (prompt === '') return fail('ERROR: "prompt" is missing: say what the image shows.')
  // The default name takes the clock in milliseconds, and its .jpg ending also selects JPEG
  // further down.
  const dest = builderArg(args, BUILDER_PATH_KEYS) || `assets/generated-${Date.now()}.jpg`
  const target = await resolveBuilderWritePath(dest, ctx, 'image_generate')
  if (!target.ok) return fail(target.output)
  const { path } = target
  // The ending alone decides the format: "Photo.JPEG" gives ".jpeg" and so "jpeg", while
  // "photo.gif" finds no entry and is refused.
  const format = FORMATS[extname(path).toLowerCase()]
  if (!format) return fail(`ERROR: ${path} must end in .jpg, .png or .webp.`)

  let size = 0
  const failure = await writeMade(
    {
      path,
      overwrite: true,
      title: 'Generate AI image',
      detail: `${path}\nprompt: ${oneLine(prompt, 200)}`,
      newText: '[generated image]',
    },
    async (place) => {
      // With no size, or one such as "huge", the lookup finds nothing and the picture becomes
      // 1536x1024.
      const wish = { prompt, size: SIZES[asString(args.size)] ?? WIDE, format }
      const made = await generateImage(wish, getSettings(), ctx.signal)
      if (!made.ok) return fail(`ERROR: ${made.error}`)
      size = made.bytes.length
      // The bytes go to the place that writeMade hands over, not to the path itself. Returning
      // null signals success.
      await writeFile(place, made.bytes)
      return null
    },
    ctx,
  )
  if (failure) return failure
  noteLibraryItem({ kind: 'image', path, size, origin: 'image_generate' })
  return ok(`Image generated: ${path} (${formatBytes(size)})`)
}
