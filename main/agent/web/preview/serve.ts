import { realLocation } from '../../../services/files/realLocation.ts'
import { isInside } from '../../../services/files/roots.ts'
import { staticStart, staticStop } from '../../../services/preview/static/server.ts'
import { verifyPreviewUrl } from '../../../services/preview/verify.ts'
import type { ToolContext } from '../../toolkit/context.ts'
import { isInsideWorkspace, realWorkspace } from '../../toolkit/paths.ts'

export type Served =
  | { ok: true; url: string; root: string; status: number }
  /** With an address when the server ran, and its page was not there. */
  | { ok: false; url?: string; error: string }

/** Shows a folder or a file in the preview, with what it uses of its workspace. Nothing stays that doesn't answer. */
export async function serve(path: string, workspace?: string): Promise<Served> {
  const started = await staticStart(path, { workspace })
  if (!started.ok) return started
  const { url, root } = started
  const answer = await verifyPreviewUrl(url)
  if (answer.ok) return { ok: true, url, root, status: answer.status }
  staticStop()
  return { ok: false, url, error: answer.error }
}

/** Why a path may not be shown. Secret files are masked when they are read; a page could show them as they are. */
export async function outsideWorkspace(path: string, ctx: ToolContext): Promise<string | null> {
  const real = (await realLocation(path))?.path ?? path
  if (ctx.fullAccess || (isInsideWorkspace(path, ctx) && isInside(await realWorkspace(ctx), real)))
    return null
  return `Path "${path}" is outside the workspace — preview_open serves files from inside the workspace only (unless fullAccess). Fix: pass a workspace-relative path.`
}
