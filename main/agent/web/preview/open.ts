/*
 * Turns one request into a preview panel event and a text answer for the model. An address goes to
 * openUrl, a path to openPath, and neither to openAuto, which asks the user before a project's
 * server may run. Success passes through opened, or through openAuto's own event with a hint on
 * what is shown. Failures found before any server or address was tried return a plain fail; later
 * ones go through notOpened, which sends the event without an address.
 */
import { stat } from 'node:fs/promises'
import type { PreviewHint } from '../../../../shared/run/events.ts'
import { autoPreview } from '../../../services/preview/autoPreview.ts'
import { devStop } from '../../../services/preview/dev/server.ts'
import { verifyPreviewUrl } from '../../../services/preview/verify.ts'
import { asString } from '../../toolkit/args.ts'
import {
  denied,
  fail,
  ok,
  type ToolContext,
  type ToolExecutor,
  type ToolOutcome,
} from '../../toolkit/context.ts'
import { resolveInWorkspace } from '../../toolkit/paths.ts'
import { mayStart } from './devStart.ts'
import { outsideWorkspace, serve } from './serve.ts'

/** Opens the preview on an address, a file or a folder; without either, on what the workspace has to show. */
export const previewOpen: ToolExecutor = (args, ctx) => {
  // A blank string counts as not given, and an address wins when both are passed.
  const url = asString(args.url).trim()
  const path = asString(args.path).trim()
  if (url) return openUrl(url, ctx)
  return path ? openPath(path, ctx) : openAuto(ctx)
}

/** Shows what the workspace has to show. */
export async function openAuto(ctx: ToolContext): Promise<ToolOutcome> {
  // autoPreview reports a refused start as one more way of not finding a page, so the user's
  // answer is kept here. Otherwise a "no" would be told to the model as a failed preview, with
  // advice to try again.
  let isRefused = false
  const found = await autoPreview(ctx.workspace, {
    signal: ctx.signal,
    async mayStart({ label }) {
      const isAllowed = await mayStart(label, ctx)
      isRefused = !isAllowed
      return isAllowed
    },
  })
  // This comes before the other outcomes so that a refusal sends no event and the panel stays as
  // it was.
  if (isRefused) return denied(ctx)
  if (found.ok) {
    const { url, root, label, runtime, status } = found
    // A runtime is what tells a project's own server from a served folder; only the folder has a
    // root to put in the hint.
    const previewHint: PreviewHint = runtime
      ? { kind: 'dev', runtime, label }
      : { kind: 'static', dir: root, label }
    ctx.emit({ type: 'preview_open', ws: ctx.workspace, url, previewHint })
    return ok(
      `AUTO-PREVIEW is LIVE at ${url} — a real loopback server answered HTTP ${status}. The Live Preview panel is now showing the built page; the user did not need to ask.`,
    )
  }
  // A run that is aborted while its dev server was coming up must not leave that server behind.
  if (found.kind === 'dev' && ctx.signal.aborted) await devStop()
  return notOpened(
    `Could not auto-open a preview: ${found.error}. Build an index.html (or start a dev server) first — no preview was claimed ready.`,
    ctx,
  )
}

async function openUrl(address: string, ctx: ToolContext): Promise<ToolOutcome> {
  if (!URL.canParse(address))
    return fail(
      `Invalid URL: ${address}. Pass an absolute http(s) URL (e.g. the URL returned by preview status), or a workspace path instead.`,
    )
  const { protocol, hostname, port, href } = new URL(address)
  if (!/^https?:$/.test(protocol))
    return fail(`preview_open refuses "${protocol}" URLs — only http(s) preview pages can be opened.`)
  if (!port || !/^(127\.0\.0\.1|localhost)$/.test(hostname))
    return opened(`URL ${address} (external URL — reachability not verified from the app)`, href, ctx)
  // With false as the last argument an error page counts as an answer: a server replying HTTP 500
  // is still opened.
  const answer = await verifyPreviewUrl(address, 1200, false)
  if (answer.ok) return opened(`URL ${address} (verified HTTP ${answer.status})`, href, ctx)
  return notOpened(
    `Nothing answered on ${address} (${answer.error}). No preview was claimed ready — start the server first with preview {action:"dev_start"} or pass a {path}.`,
    ctx,
  )
}

async function openPath(asked: string, ctx: ToolContext): Promise<ToolOutcome> {
  const path = resolveInWorkspace(asked, ctx)
  // Asked before stat, so a path outside gets the same refusal whether or not it exists.
  const refusal = await outsideWorkspace(path, ctx)
  if (refusal) return fail(refusal)
  const found = await stat(path).catch(() => null)
  if (!found)
    return fail(
      `Nothing to preview at "${path}" — no such file or folder. Fix: check the path (relative paths resolve against the workspace) or create the page first.`,
    )
  if (!found.isFile() && !found.isDirectory())
    return fail(`"${path}" is not a file or folder — nothing to preview.`)

  const served = await serve(path, ctx.workspace)
  if (served.ok) {
    const { url, root, status } = served
    return opened(`${path} → ${url} (verified HTTP ${status})`, url, ctx, { kind: 'static', dir: root })
  }
  // Without an address no server came up, so the panel is left alone. With one, the server ran but
  // its page failed, and the panel is told below.
  if (!served.url)
    return fail(
      `Could not start a preview for "${path}": ${served.error}. Fix: make sure the folder contains index.html (or pass a .html file / artifact path).`,
    )
  return notOpened(
    `A server started for "${path}" but the entry did not answer HTTP 200 (${served.error}). No preview was claimed ready.`,
    ctx,
  )
}

function opened(description: string, url: string, ctx: ToolContext, previewHint?: PreviewHint): ToolOutcome {
  ctx.emit({ type: 'preview_open', ws: ctx.workspace, url, ...(previewHint && { previewHint }) })
  return ok(
    `Opened the Live Preview panel showing ${description}. The rendered page is now visible to the user; use preview_screenshot to capture it as an image if you need to inspect it yourself.`,
  )
}

/** The panel still opens, and shows how things stand. */
function notOpened(output: string, ctx: ToolContext): ToolOutcome {
  ctx.emit({ type: 'preview_open', ws: ctx.workspace })
  return fail(output)
}
