/*
 * Checks what the model asks of the tabs and hands it to `act`, whose answer becomes the tool's.
 * Opening an address may need the user's consent first. Closing has a tool of its own, which ends
 * one tab through `act` or, when no tab is named, the whole browser of the session.
 */
import { closeBrowser } from '../../../services/browser/registry.ts'
import { browserTabs as act, refusedAddress, TAB_ACTIONS } from '../../../services/browser/tabs.ts'
import { asString } from '../../toolkit/args.ts'
import { denied, fail, ok, type ToolExecutor } from '../../toolkit/context.ts'
import { shQuote } from '../../toolkit/quoting.ts'
import { browserTool } from './context.ts'

/** Lists, opens, closes and selects the agent's tabs. */
export const browserTabs = browserTool('browser_tabs', async ({ args, ctx, browser }) => {
  const action = asString(args.action).trim().toLowerCase()
  if (!TAB_ACTIONS.includes(action)) return fail('browser_tabs: action must be list | new | close | select')
  const url = asString(args.url).trim()
  // The user is asked only about an address that `refusedAddress` has nothing against; an empty
  // tab or a refused address goes on to `act` without a question.
  if (action === 'new' && url !== '' && !refusedAddress(url, ctx.fullAccess)) {
    const payload = { command: `browser_tabs new ${shQuote(url)}`, cwd: ctx.workspace }
    const request = { title: 'Open URL in new browser tab', detail: url, payload }
    if (!(await ctx.approve({ kind: 'command', ...request }))) return denied(ctx)
  }
  return ok(await act(browser, { action, tabId: asString(args.tab_id).trim(), url }))
})

const closeTab = browserTool('browser_tabs', async ({ args, browser }) =>
  ok(await act(browser, { action: 'close', tabId: asString(args.tab_id).trim() })),
)

/** One tab, or all that the conversation has open. */
export const browserClose: ToolExecutor = async (args, ctx) => {
  // A `tab_id` of blanks counts as none and closes everything.
  if (asString(args.tab_id).trim() !== '') return closeTab(args, ctx)
  closeBrowser(ctx.sessionId)
  return ok('Browser closed.')
}
