import { messageOf } from '../../../../shared/base/messageOf.ts'
import { platform } from '../../../platform/index.ts'
import { pagesOf, sessionFor } from '../../../services/browser/registry.ts'
import type { BrowserSession } from '../../../services/browser/session.ts'
import { type BrowserContext, pageTab } from '../../../services/browser/tabs.ts'
import { asString } from '../../toolkit/args.ts'
import {
  fail,
  type ToolArgs,
  type ToolContext,
  type ToolExecutor,
  type ToolOutcome,
} from '../../toolkit/context.ts'
import { PathEscapesWorkspace } from '../../toolkit/paths.ts'
import { markWebRead } from '../fence.ts'

/** A call of a tool that works on a page. */
export interface BrowserCall {
  args: ToolArgs
  ctx: ToolContext
  browser: BrowserContext
  /** The page that is meant. It takes one of few places, so ask for it only when it is needed. */
  page(): BrowserSession
}

/** The tab that the call names, else the one that was selected last. */
function browserCtxOf(ctx: ToolContext, args: ToolArgs = {}): BrowserContext {
  const named = asString(args.tab_id).trim()
  return {
    sessionId: ctx.sessionId,
    tabId: named ? pageTab(named) : pagesOf(ctx.sessionId).active,
    fullAccess: ctx.fullAccess,
    onTaint: (origin, note) => markWebRead(ctx, origin, note),
  }
}

export const browserAvailable = (): boolean => platform().canOpenPages() && !process.env.VAROVA_NO_BROWSER

/** A tool that works on a page: it answers whatever becomes of it, and ends with its run. */
export function browserTool(
  name: string,
  work: (call: BrowserCall) => Promise<ToolOutcome>,
  unavailable = 'browser tools are unavailable in this headless context.',
): ToolExecutor {
  return async (args, ctx) => {
    if (!browserAvailable()) return fail(unavailable)
    const browser = browserCtxOf(ctx, args)
    try {
      return await untilAborted(work({ args, ctx, browser, page: () => sessionFor(browser) }), ctx.signal)
    } catch (error) {
      if (error instanceof PathEscapesWorkspace) throw error
      return fail(`${name} failed: ${messageOf(error)}`)
    }
  }
}

/** The page is not the run's: it may go on loading when nobody waits for it any longer. */
async function untilAborted<T>(work: Promise<T>, signal: AbortSignal): Promise<T> {
  let abort = () => {}
  const aborted = new Promise<never>((_, reject) => {
    abort = () => reject(new Error('Aborted'))
    if (signal.aborted) abort()
    else signal.addEventListener('abort', abort, { once: true })
  })
  try {
    return await Promise.race([work, aborted])
  } finally {
    signal.removeEventListener('abort', abort)
  }
}

export const titleLine = (title: string): string => `Title: ${title || '(untitled)'}`
