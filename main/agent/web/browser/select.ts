/*
 * Checks the arguments, has the page do the choosing through `chooseBySelector`, and words the
 * reply for the model. A call without a selector, or with neither value nor label, fails before
 * the page is asked for.
 */
import { asString } from '../../toolkit/args.ts'
import { fail, ok } from '../../toolkit/context.ts'
import { browserTool } from './context.ts'

interface Reply {
  error?: string
  options?: object[]
  value: string
  text: string
  previous: string
  count: number
}

/** Chooses in a list, by the value or the words of an option. */
export const browserSelect = browserTool('browser_select', async ({ args, page }) => {
  const selector = asString(args.selector).trim()
  if (selector === '') return fail('Missing required parameter: selector (CSS selector of the <select>)')
  const value = asString(args.value)
  const label = asString(args.label)
  // An empty string counts as not given, so an option whose value is "" has to be asked for by its
  // label.
  if (!value && !label) return fail('Provide value and/or label of the option to select.')

  const reply = await page().call<Reply>('chooseBySelector', [selector, value, label])
  // The list is cut at 800 characters of JSON and may end inside an object: it is there to be
  // read, not parsed.
  if (reply.error) {
    const options = reply.options
      ? `\nAvailable options (up to 20): ${JSON.stringify(reply.options).slice(0, 800)}`
      : ''
    return fail(`browser_select failed: ${reply.error}${options}`)
  }
  const already = reply.previous === reply.value ? ' (was already selected)' : ''
  return ok(
    `Selected "${reply.text}" (value="${reply.value}") in <select> ${selector}${already} — ${reply.count} option(s).\nTake browser_snapshot to see the page state after the change event.`,
  )
})
