import { type Stats, statSync } from 'node:fs'
import { basename, dirname, join, resolve } from 'node:path'
import { messageOf } from '../../../../shared/base/messageOf.ts'
import type { Reply } from '../../../../shared/bridge/member.ts'
import type { PreviewStatus } from '../../../../shared/workspace/preview.ts'
import { foldersAbove } from '../../files/foldersUp.ts'
import { hasFile } from '../contained.ts'
import { artifactKind, isHtml } from '../fileTypes.ts'
import { slots, tell } from '../slots.ts'
import { syncWatcher } from '../watcher.ts'
import { viewerLink } from './links.ts'
import { listenOnPreferred } from './listen.ts'
import { type Site, siteHandler } from './site.ts'

export type StaticStart = Reply<{ url: string; root: string }>

/**
 * Shows a folder or a single file, in place of what the built-in server has shown until now. A page in a workspace may
 * use what lies above it there.
 */
export async function staticStart(
  path: string,
  { workspace, preferredPort }: { workspace?: string | undefined; preferredPort?: number } = {},
): Promise<StaticStart> {
  const target = resolve(path.trim())
  const site = siteAt(target, workspace)
  if (typeof site === 'string') return { ok: false, error: site }
  staticStop()
  try {
    const server = await listenOnPreferred(siteHandler(site), preferredPort)
    // Another one may have started meanwhile.
    staticStop()
    const url = `http://127.0.0.1:${server.port}${addressOf(site.entry)}`
    slots.site = { server, url, root: site.root, watched: site.above?.at(-1) ?? site.root }
    syncWatcher()
    tell({ kind: 'static', state: 'ready', url, ws: site.root })
    return { ok: true, url, root: site.root }
  } catch (error) {
    return { ok: false, error: `Preview server failed: ${messageOf(error)}` }
  }
}

/** Ends the server with all its connections, so that its port is free at once. */
export function staticStop(): void {
  const { site } = slots
  if (!site) return
  slots.site = null
  void site.server.close()
  syncWatcher()
  tell({ kind: 'static', state: 'stopped' })
}

export function staticStatus(): PreviewStatus['static'] {
  const { site } = slots
  return site ? { running: true, url: site.url, root: site.root } : { running: false }
}

/** Where a built site lies. */
const BUILT = ['', 'dist', 'build', 'out', 'public']

/** What is served for a path, or why nothing is. */
function siteAt(target: string, workspace = target): Site | string {
  const found = statusOf(target)
  if (!found) return `Directory not found: ${target}`
  if (found.isDirectory()) {
    const folders = BUILT.map((name) => join(target, name))
    const root = folders.find((folder) => hasFile(folder, 'index.html'))
    if (!root) return { root: target, entry: null }
    // What was built stands alone wherever it goes.
    return { root, entry: 'index.html', above: root === target ? foldersAbove(target, workspace) : [] }
  }
  if (!found.isFile()) return `Not a file or directory: ${target}`
  const own = { root: dirname(target), entry: basename(target) }
  if (isHtml(target)) return { ...own, above: foldersAbove(own.root, workspace) }
  if (artifactKind(target)) return own
  return `Not a previewable file: ${target} — supported: .html, pdf, images, audio/video, .md, .txt/.json/.xml/.csv/.log and common code files.`
}

function statusOf(path: string): Stats | undefined {
  try {
    return statSync(path, { throwIfNoEntry: false })
  } catch {
    return undefined
  }
}

function addressOf(entry: string | null): string {
  if (entry === 'index.html') return ''
  if (entry === null) return '/'
  return isHtml(entry) ? `/${encodeURIComponent(entry)}` : viewerLink(entry)
}
