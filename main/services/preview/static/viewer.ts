import type { ServerResponse } from 'node:http'
import { basename, extname } from 'node:path'
import { escapeHtml } from '../../../../shared/base/text.ts'
import { findContained, tidyPath } from '../contained.ts'
import { type ArtifactKind, artifactKind, artifactLabel } from '../fileTypes.ts'
import viewerScript from '../viewer/client.js?raw'
import pdfScript from '../viewer/pdf.js?raw'
import { encodePath, LIBRARY_ROUTE, RAW_ROUTE } from './links.ts'
import { drawnPage, humanSize } from './page.ts'
import { HTML, sendText } from './send.ts'

/** Shows one file by itself. False, with nothing sent, for a file that the viewer has no way to show. */
export async function sendViewer(response: ServerResponse, root: string, name: string): Promise<boolean> {
  const found = await findContained(root, name)
  if (found?.kind !== 'file') {
    const missing = '<p class="missing">File not found in the preview workspace.</p>'
    sendText(response, 404, drawnPage('Not found', missing), HTML)
    return true
  }
  const kind = artifactKind(name)
  if (kind) sendText(response, 200, viewerPage(kind, tidyPath(name).slice(1), found.size), HTML)
  return kind !== undefined
}

/** The stage at the start. The script fills it for what the browser cannot show by itself. */
const STAGES: { [K in ArtifactKind]?: (raw: string, name: string) => string } = {
  // The script that draws it is large.
  pdf: () => '<p class="missing" role="status">Loading…</p>',
  image: (raw, name) => `<img src="${raw}" alt="${name}">`,
  video: (raw) => `<video src="${raw}" controls playsinline preload="metadata"></video>`,
  audio: (raw, name) =>
    `<figure><figcaption dir="auto">${name}</figcaption><audio src="${raw}" controls preload="metadata"></audio></figure>`,
}

export function viewerPage(kind: ArtifactKind, path: string, size: number): string {
  const name = basename(path)
  const raw = RAW_ROUTE + encodePath(path)
  const shown = escapeHtml(name)
  const config = {
    kind,
    ext: extname(name).slice(1).toLowerCase(),
    raw,
    library: LIBRARY_ROUTE,
    name,
    base: raw.replace(/[^/]*$/, ''),
  }
  // No name of a file can end the script that it stands in.
  const body = `<header><b dir="auto">${shown}</b><small>${artifactLabel(name)} · ${humanSize(size)}</small></header>
<main id="stage" class="${kind}">${STAGES[kind]?.(escapeHtml(raw), shown) ?? ''}</main>
<script type="application/json" id="file">${JSON.stringify(config).replaceAll('<', '\\u003c')}</script>
${kind === 'pdf' ? `<script type="module">${pdfScript}</script>` : `<script>${viewerScript}</script>`}`
  return drawnPage(`${name} — preview`, body)
}
