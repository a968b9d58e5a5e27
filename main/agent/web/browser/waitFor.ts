/*
 * Waits in one of two ways. With neither selector nor text it sleeps for the given time; otherwise
 * it asks the page through `lookFor` again and again until there is a match or the time is used
 * up. Both sleeps take the run's signal, so a stopped run need not sit them out.
 */
import { sleepAbortable } from '../../../../shared/base/async.ts'
import { messageOf } from '../../../../shared/base/messageOf.ts'
import { asNumber, asString } from '../../toolkit/args.ts'
import { fail, ok } from '../../toolkit/context.ts'
import { browserTool } from './context.ts'

const BROWSER_WAIT_CAP_MS = 30_000
const BROWSER_WAIT_POLL_MS = 300

/** Waits until something is in the page, or for a time. */
export const browserWaitFor = browserTool('browser_wait_for', async ({ args, ctx, page }) => {
  const selector = asString(args.selector).trim()
  const text = asString(args.text).trim()
  const asked = Math.max(0, Math.floor(asNumber(args.ms, 0)))
  if (!selector && !text && asked === 0)
    return fail('browser_wait_for needs at least one of: selector, text, ms.')
  const isPlain = !selector && !text
  // Zero means that no time was given, and a search then gets the whole cap: 0 becomes 30000,
  // 45000 becomes 30000 too, and 1500 stays.
  const budget = Math.min(BROWSER_WAIT_CAP_MS, asked || BROWSER_WAIT_CAP_MS)
  const start = Date.now()
  const elapsed = () => Date.now() - start

  if (isPlain) {
    await sleepAbortable(budget, ctx.signal)
    return ok(`Waited ${elapsed()}ms (plain wait). Take browser_snapshot for fresh element refs.`)
  }

  const opened = page()
  // Selector "#a" with text "Hi" gives ` — selector "#a" is present and — text "Hi" appeared`;
  // parts that were not asked for drop out.
  const outcome = (there: string, seen: string) =>
    [
      selector && ` — selector "${selector}" ${there}`,
      selector && text && ' and',
      text && ` — text "${text.slice(0, 60)}" ${seen}`,
    ]
      .filter(Boolean)
      .join('')
  // Holds the latest error, and a later look that merely finds nothing does not clear it.
  let fault = ''
  while (elapsed() < budget) {
    try {
      const { isThere, url } = await opened.call<{ isThere: boolean; url: string }>('lookFor', [
        selector,
        text,
      ])
      if (isThere)
        return ok(
          [
            `MATCHED after ${elapsed()}ms${outcome('is present', 'appeared')}`,
            `Page: ${url}`,
            'Take browser_snapshot for fresh element refs (the page has changed since your last one).',
          ].join('\n'),
        )
    } catch (error) {
      // An open page may fail one look and answer the next, so its error is kept and the loop goes
      // on. A closed one can't answer any more.
      if (opened.isClosed) throw error
      fault = messageOf(error)
    }
    // The budget is checked before a look, not during the pause: with `ms` 100 there is one look,
    // then a pause of 300 ms, and the answer tells the longer time.
    await sleepAbortable(BROWSER_WAIT_POLL_MS, ctx.signal)
  }
  return fail(
    [
      `TIMED OUT after ${elapsed()}ms (cap 30s)${outcome('still absent', 'not found')}`,
      ...(fault ? [`last eval error: ${fault.slice(0, 200)}`] : []),
      'Take browser_snapshot to see what IS on the page, adjust the selector/text, or use browser_read.',
    ].join('\n'),
  )
})
