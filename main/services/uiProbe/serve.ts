import { once } from 'node:events'
import { createServer, type RequestListener } from 'node:http'
import type { AddressInfo } from 'node:net'
import { basename, dirname } from 'node:path'
import { fileURLToPath } from 'node:url'
import { foldersUp } from '../files/foldersUp.ts'
import { findContained } from '../preview/contained.ts'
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
  const server = createServer(pageHandler(fileURLToPath(target), workspace))
  server.listen(0, '127.0.0.1')
  await once(server, 'listening')
  const { port } = server.address() as AddressInfo
  return {
    url: `http://127.0.0.1:${port}/`,
    end() {
      server.close()
      server.closeAllConnections()
    },
  }
}

/** A page may share its styles with others. What its folder lacks is looked for in those above, up to the workspace. */
function pageHandler(page: string, workspace: string): RequestListener {
  const own = dirname(page)
  const folders = foldersUp(own, workspace)
  return async (request, response) => {
    const name = pathOf(request.url)
    let root = own
    for (const folder of folders) {
      if ((await findContained(folder, name))?.kind !== 'file') continue
      root = folder
      break
    }
    siteHandler({ root, entry: basename(page) })(request, response)
  }
}

/** The root for what is no path: the site itself answers that. */
function pathOf(url = '/'): string {
  try {
    return decodeURIComponent(url.split('?')[0] ?? '/')
  } catch {
    return '/'
  }
}
