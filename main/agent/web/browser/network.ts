import { requestLines } from '../../../services/browser/logs.ts'
import { asNumber, asString } from '../../toolkit/args.ts'
import { ok } from '../../toolkit/context.ts'
import { browserTool } from './context.ts'

/** What the page has asked for, and what came back. */
export const browserNetwork = browserTool('browser_network', async ({ args, page }) => {
  const { url, logs } = page()
  if (args.clear === true) {
    logs.clearRequests()
    return ok('Network log cleared.')
  }
  const limit = args.limit === undefined ? {} : { limit: asNumber(args.limit, 80) }
  const shown = logs.requests({ urlContains: asString(args.url_contains).trim(), ...limit })
  const count = logs.requestCount()
  return ok([url, ...(count > 0 ? [`${count} request(s) recorded:`] : []), requestLines(shown)].join('\n'))
})
