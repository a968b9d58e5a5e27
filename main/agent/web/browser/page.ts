import { sleepAbortable } from '../../../../shared/base/async.ts'
import {
  clickRef,
  readText,
  type SnapshotRef,
  snapshot,
  typeInto,
} from '../../../services/browser/operate.ts'
import { emitUi, pagesOf } from '../../../services/browser/registry.ts'
import { asNumber, asString } from '../../toolkit/args.ts'
import { fail, ok } from '../../toolkit/context.ts'
import { browserTool, titleLine } from './context.ts'

/* Looking at a page, and using it as a person would. */

/** What a page does about a click, or a text, takes a moment. */
const CLICK_SETTLE_MS = 700
const TYPE_SETTLE_MS = 500

export const browserSnapshot = browserTool('browser_snapshot', async ({ page }) => {
  const opened = page()
  const refs = await snapshot(opened)
  const { url } = await opened.summarize()
  if (refs.length === 0)
    return ok(`${url}\n\nNo interactive elements found. Use browser_read for the page text.`)
  const list = refs.map(refLine).join('\n')
  return ok(
    `${url}\n\n${refs.length} interactive element(s):\n${list}\n\nClick/type with browser_click/browser_type using the [i] ref.`,
  )
})

function refLine({ i, tag, kind, text, value, href }: SnapshotRef): string {
  const type = kind ? ` type=${kind}` : ''
  return `[${i}] <${tag}${type}> ${text || value || href || ''}${href ? ` → ${href}` : ''}`
}

export const browserClick = browserTool('browser_click', async ({ args, ctx, browser, page }) => {
  const ref = asNumber(args.ref, -1)
  if (ref < 0) return fail('Missing required parameter: ref (from browser_snapshot)')
  const opened = page()
  const clicked = await clickRef(opened, ref)
  await sleepAbortable(CLICK_SETTLE_MS, ctx.signal)
  const { url, title } = await opened.summarize()
  browser.onTaint(url, `browser interaction on ${title || url}`)
  return ok(
    [
      `Clicked ${clicked}.`,
      `Now at: ${url}`,
      titleLine(title),
      'Take browser_snapshot to see the new state.',
    ].join('\n'),
  )
})

export const browserType = browserTool('browser_type', async ({ args, ctx, page }) => {
  const ref = asNumber(args.ref, -1)
  if (ref < 0) return fail('Missing required parameters: ref, text')
  const text = asString(args.text)
  const submit = args.submit === true
  const opened = page()
  const tag = await typeInto(opened, ref, text, submit)
  await sleepAbortable(TYPE_SETTLE_MS, ctx.signal)
  const { url } = await opened.summarize()
  return ok(
    [
      `Typed ${text.length} char(s) into <${tag}>${submit ? ' and submitted' : ''}.`,
      `Now at: ${url}`,
      'Take browser_snapshot to see the result.',
    ].join('\n'),
  )
})

export const browserRead = browserTool('browser_read', async ({ browser, page }) => {
  const opened = page()
  const { url, title } = await opened.summarize()
  const text = await readText(opened)
  browser.onTaint(url, `browser read: ${title || url}`)
  return ok([url, titleLine(title), '', text || '(empty page)'].join('\n'))
})

export const browserScreenshot = browserTool('browser_screenshot', async ({ ctx, browser, page }) => {
  const opened = page()
  const dataUrl = await opened.screenshot()
  pagesOf(ctx.sessionId).shots.set(browser.tabId, dataUrl)
  const { url, title } = await opened.summarize()
  emitUi({ kind: 'shot', sessionId: ctx.sessionId, url, title })
  const mime = dataUrl.slice('data:'.length, dataUrl.indexOf(';'))
  return ok(JSON.stringify({ ok: true, mime, dataUrl, note: `screenshot of ${url}` }))
})
