/*
 * Answers the addresses of the page out of the folder of the build. The policy is worked out once
 * at registration, and each request then passes the host check, the branch for local pictures and
 * the check that the path stays in the folder. What remains is read from disk and sent with its
 * type, and HTML also gets the policy. Errors on the way are logged and become a plain 500.
 */
import { existsSync, statSync } from 'node:fs'
import { readFile } from 'node:fs/promises'
import { extname, join, resolve, sep } from 'node:path'
import { messageOf } from '../../../shared/base/messageOf.ts'
import { type PageAnswer, platform } from '../../platform/index.ts'
import { logLine } from '../../services/log/log.ts'
import { rendererPolicy } from './csp.ts'
import { LOCAL_IMAGE, serveLocalImage } from './localImage.ts'

/**
 * The endings are in lower case because the lookup lowers them first.
 */
const TYPES: Record<string, string> = {
  '.html': 'text/html; charset=utf-8',
  '.js': 'text/javascript; charset=utf-8',
  '.mjs': 'text/javascript; charset=utf-8',
  '.css': 'text/css; charset=utf-8',
  '.json': 'application/json; charset=utf-8',
  '.map': 'application/json; charset=utf-8',
  '.svg': 'image/svg+xml',
  '.png': 'image/png',
  '.jpg': 'image/jpeg',
  '.jpeg': 'image/jpeg',
  '.gif': 'image/gif',
  '.webp': 'image/webp',
  '.ico': 'image/x-icon',
  '.woff': 'font/woff',
  '.woff2': 'font/woff2',
  '.ttf': 'font/ttf',
  '.txt': 'text/plain; charset=utf-8',
  '.wasm': 'application/wasm',
}

/** Where the build leaves the page. */
export const pageFolder = (): string => join(platform().paths.resources(), '..', 'dist', 'page')

/** Answers the page's own address, `varova://bundle/…`, out of the page's folder. */
export function serveRenderer(folder = pageFolder()): void {
  // Read once: a page that was built anew is served with its policy after the next start.
  const policy = rendererPolicy(folder)
  platform().serve(async (url) => {
    try {
      // The `await` is needed: without it a rejected answer would slip past this `catch`.
      // `resolve` makes the folder absolute, as the prefix check in `answer` requires.
      return await answer(url, resolve(folder), policy)
    } catch (error) {
      logLine('error', 'protocol', `serve failed: ${messageOf(error)}`)
      return { status: 500, headers: {}, body: 'internal error' }
    }
  })
  logLine('info', 'protocol', 'varova:// handler registered')
}

async function answer(url: string, folder: string, policy: string): Promise<PageAnswer> {
  const address = new URL(url)
  const { host, pathname } = address
  if (host !== 'bundle') return { status: 404, headers: {}, body: 'not found' }
  // Comes before the lookup in the folder, where this address would be no file and get the page
  // instead.
  if (pathname === LOCAL_IMAGE) return serveLocalImage(address)
  // Decoded before it is resolved, so that `..%2f` is seen as a step upwards by the check below. A
  // broken escape throws and ends as 500.
  const path = decodeURIComponent(pathname)
  // The dot makes the path relative: `/assets/main.css` alone would count as absolute and
  // `resolve` would drop the folder.
  const wanted = resolve(folder, `.${path === '' || path === '/' ? '/index.html' : path}`)
  // The separator matters: `/x/page-old` starts with `/x/page` but does not lie in it.
  if (wanted !== folder && !wanted.startsWith(folder + sep)) {
    logLine('warn', 'protocol', `blocked traversal: ${url}`)
    return { status: 403, headers: {}, body: 'forbidden' }
  }
  // The page finds its way by itself: an address that is no file is one of its own.
  const file = existsSync(wanted) && !statSync(wanted).isDirectory() ? wanted : join(folder, 'index.html')
  // Taken from the file that is sent, not from the address: `/nothing.js` gets the page and so its
  // HTML type.
  const ending = extname(file).toLowerCase()
  return {
    status: 200,
    headers: {
      'content-type': TYPES[ending] ?? 'application/octet-stream',
      'cache-control': 'no-cache',
      'x-content-type-options': 'nosniff',
      ...(ending === '.html' && { 'content-security-policy': policy }),
    },
    body: await readFile(file),
  }
}
