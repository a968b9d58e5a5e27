/*
 * Answers a request for a folder with a page that lists its contents. `sendListing` finds the
 * folder within the root, reads its names and has `drawRow` make a table row of each. Names come
 * from the disk, so they are escaped for the page and encoded for the links.
 */
import type { Stats } from 'node:fs'
import { readdir, stat } from 'node:fs/promises'
import type { ServerResponse } from 'node:http'
import { join } from 'node:path'
import { mapLimited } from '../../../../shared/base/async.ts'
import { escapeHtml } from '../../../../shared/base/text.ts'
import { findContained } from '../contained.ts'
import { artifactKind, isHtml, siteType } from '../fileTypes.ts'
import { encodePath, viewerLink } from './links.ts'
import { drawnPage, humanSize } from './page.ts'
import { HTML, sendText } from './send.ts'

/** What systems and git keep for themselves. */
const HIDDEN: ReadonlySet<string> = new Set(['.DS_Store', '.git'])

/** Shows what a folder holds. */
export async function sendListing(response: ServerResponse, root: string, path: string): Promise<void> {
  // `/a/b/` becomes `a/b`, and the root becomes an empty text, which the links below must not put
  // a slash behind.
  const folder = path.replace(/^\/+|\/+$/g, '')
  const found = await findContained(root, folder)
  const names = found?.kind === 'folder' && (await readdir(found.path).catch(() => null))
  // An empty folder gives an empty list, which is truthy and gets its own row below; only a
  // missing or unreadable one ends here.
  if (!names) return sendText(response, 404, 'not found')
  const shown = names.filter((name) => !HIDDEN.has(name)).sort((one, other) => one.localeCompare(other))
  const rows = await mapLimited(shown, 32, async (name) => {
    // An entry that can't be examined, such as a dangling link, still gets a row, without a size.
    const info = await stat(join(found.path, name)).catch(() => null)
    return drawRow(name, folder ? `${folder}/${name}` : name, info)
  })
  const title = `Index of /${folder}`
  const page = `<main class="listing">
<h1 dir="auto">${escapeHtml(title)}</h1>
<table>${rows.join('') || '<tr><td>empty folder</td></tr>'}</table>
<footer>Vavedi live preview — built-in static server (no index.html found; showing the folder contents).</footer>
</main>`
  sendText(response, 200, drawnPage(title, page), HTML)
}

function drawRow(name: string, path: string, info: Stats | null): string {
  const isFolder = info?.isDirectory()
  // The slash at the end makes relative links resolve inside the folder. For files, `style.css`
  // has a site type and is linked directly, while `main.rs` has none and goes to the viewer.
  const link = isFolder ? `/${encodePath(path)}/` : linkTo(path)
  const size = isFolder ? 'DIR' : info ? humanSize(info.size) : ''
  const label = escapeHtml(isFolder ? `[dir] ${name}` : name)
  return `<tr><td><a dir="auto" href="${escapeHtml(link)}">${label}</a></td><td>${size}</td></tr>`
}

/** A browser would download a source file that it knows no type for; the viewer shows it. */
const linkTo = (path: string): string =>
  isHtml(path) || (artifactKind(path) && siteType(path)) ? `/${encodePath(path)}` : viewerLink(path)
