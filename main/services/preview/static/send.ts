import { open } from 'node:fs/promises'
import type { ServerResponse } from 'node:http'
import { pipeline } from 'node:stream/promises'
import { looksLikeSecretFile } from '../../../../shared/workspace/secretFiles.ts'
import { findContained } from '../contained.ts'

export const HTML = 'text/html; charset=utf-8'
const TEXT = 'text/plain; charset=utf-8'

/** Sends what was made for this answer alone. */
export function sendText(response: ServerResponse, status: number, body: string, type = TEXT): void {
  const headers = { 'content-type': type, 'x-content-type-options': 'nosniff', 'cache-control': 'no-store' }
  response.writeHead(status, headers).end(body)
}

/**
 * Sends a file of a folder piece by piece, or the part of it that a player has asked for. False, with nothing sent yet,
 * when there is none that can be read. Keys are never sent: whatever script a page brings along could pass them on.
 */
export async function sendFile(
  response: ServerResponse,
  root: string,
  name: string,
  headers: Record<string, string>,
): Promise<boolean> {
  const found = await findContained(root, name)
  if (found?.kind !== 'file' || holdsKeys(found.path)) return false
  const file = await open(found.path).catch(() => null)
  if (!file) return false
  try {
    const part = partOf(response.req.headers.range, found.size)
    response.writeHead(part ? 206 : 200, { ...headers, 'accept-ranges': 'bytes', ...part?.headers })
    if (response.req.method === 'HEAD') response.end()
    // Whoever has asked may leave in the middle.
    else await pipeline(file.createReadStream({ ...part?.span, autoClose: false }), response).catch(() => {})
  } finally {
    await file.close()
  }
  return true
}

/** Addresses of repositories often have a password in them. */
const holdsKeys = (path: string): boolean => looksLikeSecretFile(path) || /[\\/]\.git[\\/]config$/i.test(path)

/** Without it a film plays, but nobody can jump in it. */
function partOf(range: string | undefined, size: number) {
  const [, from = '', to] = /^bytes=(\d+)-(\d*)$/.exec(range ?? '') ?? []
  const span = { start: Number(from), end: Math.min(to ? Number(to) : size - 1, size - 1) }
  if (!from || span.start > span.end) return null
  const headers = {
    'content-range': `bytes ${span.start}-${span.end}/${size}`,
    'content-length': String(span.end - span.start + 1),
  }
  return { span, headers }
}
