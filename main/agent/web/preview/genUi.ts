/*
 * Saves an HTML page written by the model as a widget file in the workspace and opens it in the
 * preview. Title and page are checked first, then a path is settled, then writeApproved asks and
 * writes. Only a file that was written gets an address, either from the static server that already
 * runs or from one started for it. Without an address the widget still counts as saved.
 */
import { join, relative, sep } from 'node:path'
import { messageOf } from '../../../../shared/base/messageOf.ts'
import { isInside } from '../../../services/files/roots.ts'
import { encodePath } from '../../../services/preview/static/links.ts'
import { staticStatus } from '../../../services/preview/static/server.ts'
import { verifyPreviewUrl } from '../../../services/preview/verify.ts'
import { asString } from '../../toolkit/args.ts'
import { fail, ok, type ToolExecutor } from '../../toolkit/context.ts'
import { writeApproved } from '../../toolkit/files/writeApproved.ts'
import { writeTarget } from '../../toolkit/paths.ts'
import { loadsFromElsewhere } from './externalResources.ts'
import { serve } from './serve.ts'

const GEN_UI_MAX_CHARS = 200_000
const WIDGETS = '.varova/widgets'

/** Answers with a small page in place of words: it is saved, and shown in the preview. */
export const genUi: ToolExecutor = async (args, ctx) => {
  // Slashes and control characters become spaces, because the title is shown on a line of its own
  // in the approval and again in the payload.
  const title = asString(args.title)
    // biome-ignore lint/suspicious/noControlCharactersInRegex: a title is one line
    .replace(/[\\/\u0000-\u001f]/g, ' ')
    .trim()
    .slice(0, 80)
  const html = asString(args.html).trim()
  const refusal = refused(title, html)
  if (refusal) return fail(refusal)
  // A rejected target is turned into null here, so it ends as a failed outcome and not as an
  // exception.
  const path = await writeTarget(join(WIDGETS, fileNameOf(title)), ctx).catch(() => null)
  if (path === null) return fail('ERROR: widget path escaped the workspace.')

  const request = {
    title: 'Save interactive widget',
    detail: `${path}\n${title}`,
    payload: { path, oldText: '', newText: `[gen_ui widget: ${title}]` },
  }
  const written = await writeApproved(request, [{ path, before: null, after: html }], ctx)
  if (written.refused) return written.refused
  // Only one file is written, so the first fault is the only one to look for.
  const [fault] = written.faults
  if (fault) return fail(`Failed to write widget: ${messageOf(fault.error)}`)

  const url = await addressOf(path)
  // Without an address the event goes out with no `url` key at all, and the message asks the user
  // to open the panel.
  ctx.emit({ type: 'preview_open', ws: ctx.workspace, ...(url && { url }) })
  const shown = url
    ? ` and opened in the Live Preview panel (${url}).`
    : ' — open the Preview panel to see it.'
  return ok(
    `Widget saved → ${path}${shown} Offer to refresh it with new data when the user asks; edit the saved file to update it.`,
  )
}

function refused(title: string, html: string): string | null {
  if (title === '') return 'Missing required parameter: title'
  if (html === '') return 'Missing required parameter: html (a FULL self-contained HTML document)'
  if (html.length > GEN_UI_MAX_CHARS) {
    // The cap of 200,000 characters divided by 1024 is about 195, the figure in the message; a
    // page of 250,000 is reported as 244KB.
    const size = Math.round(html.length / 1024)
    return `ERROR: widget too large (${size}KB; cap 195KB) — keep it small and focused.`
  }
  if (/<\/html\s*>/i.test(html) && !/<html[\s>]/i.test(html))
    return 'ERROR: html must be a full document (include <html>…</html>).'
  return loadsFromElsewhere(html)
    ? 'ERROR: external resources are not allowed in gen_ui widgets (script src=, <link href>, src="http…", iframes, @import url()). Inline ALL styles and scripts, draw charts with inline SVG/canvas, and embed data as inline JSON.'
    : null
}

function fileNameOf(title: string): string {
  // `Q3 Sales (EU)` becomes `q3-sales-eu`. A title with no Latin letter or digit leaves nothing,
  // and `widget` takes its place.
  const words = title
    .toLowerCase()
    .replace(/[^a-z0-9]+/g, '-')
    .replace(/^-|-$/g, '')
    .slice(0, 40)
  // The last four base-36 digits of the clock keep widgets with the same title apart.
  return `${words || 'widget'}-${Date.now().toString(36).slice(-4)}.html`
}

/** Where the widget answers: on the server that runs, when it reaches so far, else on one of its own. */
async function addressOf(path: string): Promise<string | null> {
  const { url = '', root } = staticStatus()
  if (root && isInside(root, path)) {
    // Addresses use forward slashes, whatever separator the system has, so the relative path is
    // split and joined again before it is encoded.
    const address = new URL(`/${encodePath(relative(root, path).split(sep).join('/'))}`, url).href
    // Lying under the root is not enough: the address is used only if it answers, otherwise the
    // file gets a server through `serve`.
    if ((await verifyPreviewUrl(address)).ok) return address
  }
  const served = await serve(path)
  return served.ok ? served.url : null
}
