import { basename, dirname } from 'node:path'
import { fileURLToPath } from 'node:url'
import { foldersAbove } from '../files/foldersUp.ts'
import { openServer } from '../net/localServer.ts'
import { siteHandler } from '../preview/static/site.ts'

export interface Served {
  url: string
  end(): void
}

/**
 * Where a page can be loaded from. One in a file is served for as long as somebody looks at it, as the preview would:
 * a browser runs no modules from a file.
 */
export async function serve(target: string, workspace: string): Promise<Served> {
  if (!target.startsWith('file:')) return { url: target, end() {} }
  const page = fileURLToPath(target)
  const root = dirname(page)
  const site = { root, entry: basename(page), above: foldersAbove(root, workspace) }
  const { port, close } = await openServer(siteHandler(site), { host: '127.0.0.1', port: 0 })
  return { url: `http://127.0.0.1:${port}/`, end: () => void close() }
}
