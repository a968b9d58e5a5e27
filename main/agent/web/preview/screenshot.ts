/*
 * Takes a picture of a page and returns it to the model as a data URL inside JSON, saving it as a
 * PNG when a destination is given. The page is the one asked for, else the running dev server,
 * else the static one. There are two routes to the picture: through writeMade when there is a file
 * to write, or after a direct approval when there is none. Both leave their result in shot, which
 * decides the answer.
 */
import { writeFile } from 'node:fs/promises'
import { devStatus } from '../../../services/preview/dev/server.ts'
import { staticStatus } from '../../../services/preview/static/server.ts'
import { capturePageShot, type PageShot } from '../../../services/uiProbe/shot.ts'
import { resolveTarget } from '../../../services/uiProbe/target.ts'
import { asNumber, asString, asWholeNumber } from '../../toolkit/args.ts'
import { denied, fail, ok, type ToolExecutor } from '../../toolkit/context.ts'
import { writeMade } from '../../toolkit/files/writeMade.ts'
import { writeTarget } from '../../toolkit/paths.ts'
import { browserAvailable } from '../browser/context.ts'
import { noWindow } from './uiQualityCheck.ts'

/** Shows the model a page that it has built. */
export const previewScreenshot: ToolExecutor = async (args, ctx) => {
  if (!browserAvailable()) return fail(noWindow('preview_screenshot'))
  const asked = asString(args.path).trim() || devStatus().url || staticStatus().url
  if (!asked)
    return fail(
      'Nothing to capture: pass path (an .html file, a folder with index.html, or an http URL), or start the preview first (preview action "static" / "dev_start").',
    )
  const target = await resolveTarget(asked, ctx)
  if (target === null)
    return fail(
      'Screenshot failed: could not resolve the target — pass an .html file, a folder containing index.html, or an http(s) URL',
    )
  // Zero, or a value that isn't a number, becomes the default here before the limits of 320 and
  // 1920 come into play.
  const width = asWholeNumber(asNumber(args.width, 0) || 1280, 1280, 320, 1920)
  const height = asWholeNumber(asNumber(args.height, 0) || 800, 800, 240, 1440)
  const size = `${width}x${height}`
  const dest = asString(args.dest).trim()
  // "shot" becomes "shot.png" and "shot.PNG" stays as it is. With no destination path is empty,
  // which selects the second route below.
  const path = dest && (await writeTarget(/\.png$/i.test(dest) ? dest : `${dest}.png`, ctx))

  const request = {
    title: 'Capture preview screenshot',
    detail: `${asked} @ ${size}`,
    newText: '[screenshot]',
  }
  // Kept as a function so that the page isn't loaded until the chosen route calls it.
  const capture = (): Promise<PageShot> => capturePageShot({ ...ctx, target, width, height })
  let shot: PageShot | undefined
  let saved = ''
  if (path) {
    const detail = `${request.detail}\nsave PNG: ${path}`
    // A failed capture returns its error before anything is written. shot is then set but not ok,
    // so the check after both routes reports it.
    const failure = await writeMade(
      { ...request, path, overwrite: true, detail },
      async (place) => {
        shot = await capture()
        if (!shot.ok) return fail(shot.error)
        await writeFile(place, shot.png)
        return null
      },
      ctx,
    )
    // A picture that could not be saved can still be looked at.
    if (failure && !shot) return failure
    saved = failure ? `\n(saving the PNG failed: ${failure.output})` : `\nPNG saved: ${path}`
  } else {
    const { newText, ...card } = request
    const payload = { path: asked, oldText: '', newText }
    // Looking without saving still needs the user's consent, and the capture must stay behind this
    // line.
    if (!(await ctx.approve({ ...card, kind: 'write', payload }))) return denied(ctx)
    shot = await capture()
  }
  if (!shot?.ok) return fail(`Screenshot failed: ${shot?.error}`)

  const dataUrl = `data:image/png;base64,${shot.png.toString('base64')}`
  const note = `Screenshot of ${target} at ${size}.${saved}\nLOOK at this image like a designer: fix layout breaks, spacing, contrast, overflow or ugliness you see, then re-shoot to confirm. Combine with ui_quality_check (deterministic pass) for the full loop.`
  return ok(JSON.stringify({ ok: true, dataUrl, note }))
}
