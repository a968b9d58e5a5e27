import { resolve } from 'node:path'
import type { DevRuntime } from '../../../shared/workspace/preview.ts'
import { devStart, waitForDevUrl } from './dev/server.ts'
import { findPreviewEntry, type PreviewEntry } from './entry.ts'
import { staticStart, staticStop } from './static/server.ts'
import { verifyPreviewUrl } from './verify.ts'

export type AutoPreviewResult =
  | {
      ok: true
      url: string
      root: string
      kind: PreviewEntry['kind']
      label: string
      runtime?: DevRuntime
      verified: true
      status: number
    }
  | { ok: false; error: string; kind?: PreviewEntry['kind']; label?: string; url?: string }

type DevEntry = Extract<PreviewEntry, { kind: 'dev' }>

export interface AutoPreviewOptions {
  /** Starting a development server runs the project's code, so somebody is asked first. */
  mayStart(entry: DevEntry): Promise<boolean>
  signal?: AbortSignal
}

/** Finds what a workspace has to show, starts it and proves that it answers. */
export async function autoPreview(
  workspace: string,
  options: AutoPreviewOptions,
): Promise<AutoPreviewResult> {
  const folder = resolve(workspace.trim())
  const entry = await findPreviewEntry(folder)
  if (!entry) {
    const error = `No web entry found in ${folder} — build an index.html (or add a package.json dev script) before asking for a preview.`
    return { ok: false, error }
  }
  return entry.kind === 'dev' ? startServer(entry, options) : servePages(entry, folder)
}

async function startServer(
  entry: DevEntry,
  { mayStart, signal }: AutoPreviewOptions,
): Promise<AutoPreviewResult> {
  const { kind, label, runtime, dir: root } = entry
  const failed = { ok: false, kind, label } as const
  if (!(await mayStart(entry))) return { ...failed, error: 'The dev server was not started.' }
  const started = await devStart(root, runtime)
  if (!started.ok) return { ...failed, error: started.error }
  const found = await waitForDevUrl(8000, signal)
  if (!found.ok) return { ...failed, error: found.error }
  const { url } = found
  const answer = await verifyPreviewUrl(url, 1500, false)
  if (!answer.ok) return { ...failed, url, error: `dev server did not answer HTTP: ${answer.error}` }
  return { ok: true, url, root, kind, label, runtime, verified: true, status: answer.status }
}

async function servePages(
  { kind, label, startPath }: Extract<PreviewEntry, { kind: 'static' }>,
  workspace: string,
): Promise<AutoPreviewResult> {
  const started = await staticStart(startPath, { workspace })
  if (!started.ok) return { ok: false, kind, label, error: started.error }
  const { url, root } = started
  const answer = await verifyPreviewUrl(url)
  if (answer.ok) return { ok: true, url, root, kind, label, verified: true, status: answer.status }
  staticStop()
  const error = `preview server started but the entry did not answer HTTP 200 (${answer.error}); no preview was claimed.`
  return { ok: false, kind, label, url, error }
}
