import type { RequestListener, ServerResponse } from 'node:http'
import { extname, join } from 'node:path'
import { findContained, tidyPath } from '../contained.ts'
import { isHtml, rawType, siteType } from '../fileTypes.ts'
import { sendLibrary } from './library.ts'
import { encodePath, LIBRARY_ROUTE, RAW_ROUTE, VIEWER_ROUTE } from './links.ts'
import { sendListing } from './listing.ts'
import { sendFile, sendText } from './send.ts'
import { sendViewer } from './viewer.ts'

export interface Site {
  root: string
  /** The file behind "/", and behind every address that the page makes up itself. Without one, folders are listed. */
  entry: string | null
  /** Where else to look for what a page shares with others, the nearest folder first. */
  above?: readonly string[]
}

/** A page of the web whose name leads to this machine would otherwise read the folder. */
const OWN_NAME = /^(127\.0\.0\.1|localhost|\[::1\])(:\d+)?$/i

/** Answers from a folder, which is read afresh for each request. */
export const siteHandler =
  (site: Site): RequestListener =>
  (request, response) => {
    answer(site, request.url ?? '/', response).catch(() => {
      if (response.headersSent) response.destroy()
      else sendText(response, 500, 'preview error')
    })
  }

async function answer(site: Site, url: string, response: ServerResponse): Promise<void> {
  if (!OWN_NAME.test(response.req.headers.host ?? '')) return sendText(response, 403, 'forbidden')
  // It would stay at this address, which is the same for every folder, and read the next one that is shown here.
  if (response.req.headers['service-worker'])
    return sendText(response, 403, 'no service workers in the preview')
  const [rawPath = '', ...query] = url.split('?')
  const path = decoded(rawPath)
  if (path === null) return sendText(response, 400, 'bad request')
  if (path === VIEWER_ROUTE) {
    const name = new URLSearchParams(query.join('?')).get('src') ?? ''
    if (!(await sendViewer(response, site.root, name))) await sendRaw(response, site.root, name)
  } else if (`${path}/`.startsWith(RAW_ROUTE)) {
    await sendRaw(response, site.root, path.slice(RAW_ROUTE.length))
  } else if (path.startsWith(LIBRARY_ROUTE)) {
    await sendLibrary(response, path.slice(LIBRARY_ROUTE.length))
  } else if (site.entry === null && /(^|\/)$/.test(path) && !(await hasPage(site.root, path))) {
    await sendListing(response, site.root, path)
  } else await sendPage(response, site, path)
}

/** The folder may have got its page since the server was started. */
const hasPage = async (root: string, folder: string): Promise<boolean> =>
  (await findContained(root, join(folder, 'index.html')))?.kind === 'file'

function decoded(path: string): string | null {
  try {
    return decodeURIComponent(path)
  } catch {
    return null
  }
}

async function sendRaw(response: ServerResponse, root: string, name: string): Promise<void> {
  const headers = {
    'content-type': rawType(name),
    'cache-control': 'no-cache',
    'x-content-type-options': 'nosniff',
  }
  if (!(await sendFile(response, root, name, headers))) sendText(response, 404, 'not found')
}

async function sendPage(response: ServerResponse, site: Site, asked: string): Promise<void> {
  const { root, entry } = site
  const path = tidyPath(asked)
  let name = path === '/' && entry ? entry : path
  if ((await findContained(root, name))?.kind === 'folder') {
    name = join(name, 'index.html')
    // What the page names beside itself would be looked for one folder too high.
    if (!path.endsWith('/') && (entry === null || (await findContained(root, name)))) {
      const query = /\?.*/.exec(response.req.url ?? '')?.[0] ?? ''
      response.writeHead(302, { location: `${encodePath(path)}/${query}`, 'cache-control': 'no-store' }).end()
      return
    }
  }
  if ((await sendPart(response, root, name)) || (await sendShared(response, site, path))) return
  const isMadeUp = entry !== null && !extname(path)
  if (isMadeUp && (await sendPart(response, root, entry))) return
  sendText(response, 404, `Varova preview: 404 — ${path}`)
}

/** The browser asks for "../css/site.css" as "/css/site.css". Hidden files, such as those with keys, are nobody's styles. */
async function sendShared(response: ServerResponse, { above = [] }: Site, path: string): Promise<boolean> {
  if (path.includes('/.')) return false
  for (const folder of above) if (await sendPart(response, folder, path)) return true
  return false
}

/** A page never comes out of the browser's store, so that it shows the newest build. */
const sendPart = (response: ServerResponse, root: string, name: string): Promise<boolean> =>
  sendFile(response, root, name, {
    'content-type': siteType(name) ?? 'application/octet-stream',
    'cache-control': isHtml(name) ? 'no-store' : 'no-cache',
  })
