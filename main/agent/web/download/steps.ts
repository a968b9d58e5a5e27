import { stat, writeFile } from 'node:fs/promises'
import { dirname } from 'node:path'
import type { Response } from 'undici'
import { fail, type ToolContext, type ToolOutcome } from '../../toolkit/context.ts'
import { writeMade } from '../../toolkit/files/writeMade.ts'
import { writeTarget } from '../../toolkit/paths.ts'
import { readBodyWithin } from '../body.ts'
import { guardedFetch } from '../guardedFetch.ts'

/* The steps of every tool that saves a file of the web. What they say when it comes to nothing is the tool's own. */

export interface Download {
  url: string
  headers: Record<string, string>
  timeoutMs: number
  /** In bytes. */
  cap: number
  faults: {
    unreachable(error: string): string
    /** For a status that is no success, and for a success without a body. */
    status(response: Response): string
    /** Why this answer is not taken, by what its head says. */
    head?(response: Response): string | null
    tooLarge(length: string): string
    /** When more comes than was announced. */
    endless: string
    broken(error: unknown): string
  }
}

/** The answer whose body is wanted, or why there is none. */
export async function openDownload(
  { url, headers, timeoutMs, cap, faults }: Download,
  ctx: ToolContext,
): Promise<Response | string> {
  const fetched = await guardedFetch(url, { headers }, { timeoutMs }, ctx)
  if (!fetched.ok) return faults.unreachable(fetched.error)
  const { response } = fetched
  const length = response.headers.get('content-length') ?? ''
  const fault =
    response.ok && response.body
      ? (faults.head?.(response) ?? (Number(length) > cap ? faults.tooLarge(length) : null))
      : faults.status(response)
  if (fault === null) return response
  response.body?.cancel().catch(() => {})
  return fault
}

/** The whole body in pieces, or why there is none. */
export async function readDownload(
  response: Response,
  { cap, faults }: Download,
): Promise<Uint8Array[] | string> {
  try {
    return (await readBodyWithin(response, cap)) ?? faults.endless
  } catch (error) {
    return faults.broken(error)
  }
}

export interface DownloadCard {
  title: string
  detail: string
  /** Stands for the bytes that come, and for those that they replace. */
  newText: string
  oldText: string
}

/**
 * Asks, receives the file and puts it in its place when all of it is there. Null when it stands; else the tool's
 * answer, and whatever was at the path is as it was.
 */
export async function saveDownload(
  path: string,
  card: DownloadCard,
  receive: () => Promise<Uint8Array[] | string>,
  ctx: ToolContext,
  writeFix = downloadWriteFix(path),
): Promise<ToolOutcome | null> {
  let isReceived = false
  const failure = await writeMade(
    { path, overwrite: true, ...card },
    async (place) => {
      const received = await receive()
      if (typeof received === 'string') return fail(received)
      isReceived = true
      // It may have taken minutes, and a link on the way may lead elsewhere by now.
      await writeTarget(path, ctx)
      await writeFile(place, received)
      return null
    },
    ctx,
  )
  return failure && isReceived ? fail(`Write failed: ${failure.output}${writeFix}`) : failure
}

const downloadWriteFix = (path: string): string =>
  `\nFix: check that "${dirname(path)}" is writable and the destination stays inside the workspace (or enable fullAccess), then retry.`

export const networkFixHint =
  '\nFix: verify the URL is a reachable http(s) address; loopback/private/DNS-blocked hosts require fullAccess mode. Check the URL and network, then retry.'

export const isFile = async (path: string): Promise<boolean> =>
  (await stat(path).catch(() => null))?.isFile() ?? false

export const lengthOf = (pieces: readonly Uint8Array[]): number =>
  pieces.reduce((total, { length }) => total + length, 0)
