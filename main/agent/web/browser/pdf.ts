import { writeFile } from 'node:fs/promises'
import { formatBytes } from '../../../../shared/base/formatBytes.ts'
import { messageOf } from '../../../../shared/base/messageOf.ts'
import { openPageOf } from '../../../services/browser/registry.ts'
import { asString } from '../../toolkit/args.ts'
import { fail, ok } from '../../toolkit/context.ts'
import { writeMade } from '../../toolkit/files/writeMade.ts'
import { writeTarget } from '../../toolkit/paths.ts'
import { browserTool } from './context.ts'

/** Prints the page that is open. */
export const browserPdf = browserTool('browser_pdf', async ({ args, ctx, browser }) => {
  const dest = asString(args.dest).trim() || `.varova/prints/${Date.now()}-page.pdf`
  const path = await writeTarget(dest, ctx)
  if (!/\.pdf$/i.test(path)) return fail('dest must end with .pdf.')
  const page = openPageOf(browser)
  if (!page) return fail('browser_pdf failed: no browser open for this session')

  let size = 0
  const failure = await writeMade(
    {
      path,
      overwrite: true,
      title: 'Print browser page to PDF',
      detail: `browser open at ${page.url} (title: ${page.title || '—'})\n→ ${path}`,
      newText: '[PDF print of the current page]',
    },
    async (place) => {
      try {
        const options = { background: true, landscape: args.landscape === true, cssPageSize: true }
        const pdf = await page.print(options)
        ctx.signal.throwIfAborted()
        await writeFile(place, pdf)
        size = pdf.length
        return null
      } catch (error) {
        return fail(`browser_pdf failed: ${messageOf(error)}`)
      }
    },
    ctx,
  )
  return failure ?? ok(`PDF saved: ${path} (${formatBytes(size)}) from the open browser page.`)
})
