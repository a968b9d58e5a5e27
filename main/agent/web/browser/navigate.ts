import { readText } from '../../../services/browser/operate.ts'
import { emitUi } from '../../../services/browser/registry.ts'
import { navTimeoutMs } from '../../../services/browser/session.ts'
import { refusedAddress } from '../../../services/browser/tabs.ts'
import { asString } from '../../toolkit/args.ts'
import { denied, fail, ok } from '../../toolkit/context.ts'
import { shQuote } from '../../toolkit/quoting.ts'
import { browserTool, titleLine } from './context.ts'

/** Opens an address, and tells what the page says. */
export const browserNavigate = browserTool(
  'browser_navigate',
  async ({ args, ctx, browser, page }) => {
    const asked = asString(args.url).trim()
    if (asked === '') return fail('Missing required parameter: url')
    const refusal = refusedAddress(asked, ctx.fullAccess)
    if (refusal) return fail(refusal)
    const payload = { command: `browser_navigate ${shQuote(asked)}`, cwd: ctx.workspace }
    if (!(await ctx.approve({ kind: 'command', title: 'Open page in browser', detail: asked, payload })))
      return denied(ctx)

    const opened = page()
    const { url, title, loadTimedOut } = await opened.navigate(asked)
    emitUi({ kind: 'navigated', sessionId: ctx.sessionId, url, title })
    browser.onTaint(asked, `browser page: ${title || url}`)
    const text = await readText(opened).catch(() => '')
    const seconds = Math.round(navTimeoutMs() / 1000)
    return ok(
      [
        ...(loadTimedOut
          ? [
              `Warning: the page did not finish loading within ${seconds}s — the text below may be partial. Take a fresh browser_snapshot after it settles.`,
            ]
          : []),
        `Loaded ${url}`,
        titleLine(title),
        '',
        'Page text (first 14000 chars):',
        text || '(empty page)',
        '',
        'Use browser_screenshot if the model needs the visual layout, or browser_snapshot for clickable element refs.',
      ].join('\n'),
    )
  },
  'browser tools are unavailable in this headless context (no window of the desktop shell can be created).',
)
