import { readFile, realpath } from 'node:fs/promises'
import { extname } from 'node:path'
import type { PageAnswer } from '../../platform/index.ts'
import { isInsideAnyRoot } from '../../services/files/roots.ts'

/** Where the page asks for a picture that a tool has named by its path. */
export const LOCAL_IMAGE = '/local-image'

/** Pictures only: a file of any other type could speak with the page's own voice. */
const TYPES: Record<string, string> = {
  '.png': 'image/png',
  '.jpg': 'image/jpeg',
  '.jpeg': 'image/jpeg',
  '.gif': 'image/gif',
  '.webp': 'image/webp',
  '.bmp': 'image/bmp',
  '.avif': 'image/avif',
}

const NOT_FOUND: PageAnswer = { status: 404, headers: {}, body: 'not found' }

/** A picture inside the folders that the page may read, judged by where it really lies. */
export async function serveLocalImage({ searchParams }: URL): Promise<PageAnswer> {
  const file = await realpath(searchParams.get('path') ?? '').catch(() => null)
  const type = file && TYPES[extname(file).toLowerCase()]
  if (!type || !isInsideAnyRoot(file)) return NOT_FOUND
  const headers = { 'content-type': type, 'cache-control': 'no-cache', 'x-content-type-options': 'nosniff' }
  return { status: 200, headers, body: await readFile(file) }
}
