import { readFile, rename, writeFile } from 'node:fs/promises'
import { dirname, extname, join } from 'node:path'
import { imageSize } from 'image-size'
import { runProgram } from '../../../services/shell/runProgram.ts'
import { versionOf } from '../../../services/shell/versionOf.ts'
import { asNumber } from '../../toolkit/args.ts'
import { denied, fail, ok, type ToolArgs, type ToolContext, type ToolOutcome } from '../../toolkit/context.ts'
import { coreFail, fsFault, notInstalled } from '../../toolkit/failures.ts'
import { writeMade } from '../../toolkit/files/writeMade.ts'
import { resolveInWorkspace, writeTarget } from '../../toolkit/paths.ts'
import { approveReadPath } from '../../toolkit/secrets.ts'

const TIMEOUT_MS = 120_000
const INSTALL =
  'run "sudo apt-get install imagemagick" (macOS: "brew install imagemagick", Windows: "winget install ImageMagick.ImageMagick")'

/** By what the bytes say, and by what the name of the output says. An SVG could have the program read other files. */
const FORMATS: Record<string, string> = {
  ...{ png: 'png', jpg: 'jpeg', jpeg: 'jpeg', gif: 'gif', webp: 'webp', bmp: 'bmp', ico: 'ico' },
  ...{ tif: 'tiff', tiff: 'tiff', avif: 'avif', heic: 'heic', heif: 'heic' },
}
const MOVING = ['gif', 'webp']

type Operation = (size: { width: number; height: number }, args: ToolArgs) => string[] | null

/** The program's options for each action; null when a number is missing. */
const ACTIONS: Record<string, Operation> = {
  resize: ({ width, height }) =>
    // One side keeps the proportions, two are meant as they are.
    width || height ? ['-resize', `${width || ''}x${height || ''}${width && height ? '!' : ''}`] : null,
  crop: ({ width, height }, { x, y }) =>
    width && height ? ['-crop', `${width}x${height}+${pixels(x)}+${pixels(y)}`, '+repage'] : null,
  convert: () => [],
  rotate: (_size, { degrees }) => (degrees == null ? null : ['-rotate', String(asNumber(degrees, 0))]),
  grayscale: () => ['-colorspace', 'Gray'],
}

/** Makes a new picture out of one that is there. */
export async function imageEdit(args: ToolArgs, ctx: ToolContext): Promise<ToolOutcome> {
  const input = resolveInWorkspace(args.input, ctx)
  const output = await writeTarget(args.output, ctx)
  const size = { width: pixels(args.width), height: pixels(args.height) }
  const action = String(args.action)
  const operation = ACTIONS[action]?.(size, args)
  if (!input || !output) return fail('Missing required parameter: input or output')
  if (!operation) return coreFail('image_edit', `a number is missing for "${action}"`, NUMBERS)
  const target = FORMATS[extname(output).slice(1).toLowerCase()]
  if (!target) return coreFail('image_edit', `no such picture can be written: ${output}`, ENDINGS)
  const program = await imageMagick()
  if (!program) return notInstalled('image_edit', 'ImageMagick', INSTALL)

  if (!(await approveReadPath(input, ctx, 'image_edit'))) return denied(ctx)
  let bytes: Buffer
  try {
    bytes = await readFile(input)
  } catch (error) {
    const { what, fix } = fsFault(error, input, 'read')
    return coreFail('image_edit', what, fix)
  }
  const source = formatOf(bytes)
  if (!source) return coreFail('image_edit', `this is no picture that can be edited: ${input}`, ENDINGS)

  const moves = MOVING.includes(source) && MOVING.includes(target)
  const words = [
    // Of several pictures in a file, the first.
    ...(moves ? [`${source}:in`, '-coalesce'] : [`${source}:in[0]`]),
    ...['-auto-orient', ...operation, `${target}:out`],
  ]
  const refusal = await writeMade(
    {
      path: output,
      overwrite: args.overwrite === true,
      title: 'Edit a picture',
      detail: `${[action, ...operation.filter((word) => /^[\d.x-]/.test(word) && /\d/.test(word))].join(' ')}: ${input} → ${output}`,
      newText: `[picture: ${target}]`,
    },
    async (path) => {
      // Signs such as "%d" or "[" in a name would mean something to the program.
      const cwd = dirname(path)
      await writeFile(join(cwd, 'in'), bytes)
      const run = await runProgram(program, words, { cwd, timeoutMs: TIMEOUT_MS, signal: ctx.signal })
      // For a part that lies beside the picture the program makes an empty one.
      const isEmpty = run.stderr.includes('does not contain image')
      if (run.code !== 0 || isEmpty)
        return fail(`image_edit failed (exit code ${run.code}): ${run.stderr.slice(-1500)}`)
      await rename(join(cwd, 'out'), path)
      return null
    },
    ctx,
  )
  if (refusal) return refusal
  const made = await readFile(output)
  const { width, height } = imageSize(made)
  return ok(`${output}: ${target}, ${width}x${height} pixels, ${made.length} bytes`)
}

const NUMBERS = 'resize takes "width" or "height" or both, crop takes both, rotate takes "degrees"'
const ENDINGS = `use one of ${[...new Set(Object.values(FORMATS))].join(', ')}`

const pixels = (value: unknown): number => Math.max(0, Math.round(asNumber(value ?? undefined, 0)))

function formatOf(bytes: Buffer): string | undefined {
  try {
    return FORMATS[imageSize(bytes).type ?? '']
  } catch {
    return undefined
  }
}

/** Windows has another program by the name of the second. */
async function imageMagick(): Promise<string | null> {
  for (const program of ['magick', 'convert'])
    if ((await versionOf(program, ['-version']))?.includes('ImageMagick')) return program
  return null
}
