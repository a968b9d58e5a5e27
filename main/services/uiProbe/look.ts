import { withTimeout } from '../../../shared/base/async.ts'
import { platform } from '../../platform/index.ts'
import type { HiddenPage } from '../../platform/types.ts'
import { serve } from './serve.ts'

/** A page that is opened to be looked at, and closed again. */
export interface Look {
  /** From `resolveTarget`. */
  target: string
  /** Where a page in a file finds what it shares with others. */
  workspace: string
  width: number
  height: number
  signal: AbortSignal
  /** An error in the page's console. */
  onError?(text: string): void
}

const PROBE_TIMEOUT_MS = 15_000
/** For the browser's own limits: ours comes first, and says what was being done. */
export const PATIENCE_MS = PROBE_TIMEOUT_MS + 5000

/** Loads the page, lets `look` work on it, and leaves nothing open. */
export async function lookAt<T>(
  { target, workspace, width, height, signal, onError }: Look,
  look: (page: HiddenPage) => Promise<T>,
): Promise<T> {
  signal.throwIfAborted()
  const served = await serve(target, workspace)
  let page: HiddenPage | undefined
  const close = () => page?.close()
  signal.addEventListener('abort', close, { once: true })
  try {
    page = await platform().openPage(
      { width, height, stayPut: true },
      { console: ({ level, text }) => level === 'error' && onError?.(text) },
    )
    signal.throwIfAborted()
    await phase('loading the page', load(page, served.url))
    return await look(page)
  } finally {
    signal.removeEventListener('abort', close)
    close()
    served.end()
  }
}

/** One step of a look. A page that hangs ends it. */
export const phase = <T>(name: string, work: Promise<T>, ms = PROBE_TIMEOUT_MS): Promise<T> =>
  withTimeout(work, ms, `${name} timed out after ${ms}ms (page hung?)`)

async function load(page: HiddenPage, url: string): Promise<void> {
  await page.navigate(url, PATIENCE_MS)
}
