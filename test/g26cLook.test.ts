/*
 * Takes pictures of four settings pages in two languages and at two widths, without asserting
 * anything. Each page is opened by an event, one of its buttons may be pressed to show more of it,
 * and then the window is resized for each picture.
 */
import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { test } from 'vitest'
import { openProgram, startWith } from './support/browser/index.ts'

test('look', async () => {
  const program = await openProgram({ folder: '/tmp/g26c-build' })
  const { page, home } = program
  try {
    const folder = join(home, 'project')
    mkdirSync(folder)
    mkdirSync(join(home, '.agents'))
    // One server is started by a command and the other reached by an address, so both kinds are
    // there for the page to list.
    writeFileSync(join(home, '.agents/mcp.json'), JSON.stringify({ mcpServers: { fs: { command: 'npx', args: ['-y', 'server-filesystem', '/tmp'] }, docs: { url: 'https://docs.example.com/mcp' } } }))
    const size = (width: number, height: number) =>
      page.session.send('Emulation.setDeviceMetricsOverride', { width, height, deviceScaleFactor: 1, mobile: false })
    const wait = (ms: number) => new Promise((done) => setTimeout(done, ms))
    for (const [language, theme] of [['en', 'obsidian'], ['ar', 'light']] as const) {
      await size(1480, 2300)
      await startWith(page, { recentPaths: [folder], language, theme })
      await page.until(`!!document.querySelector('.topbar')`)
      for (const id of ['agent', 'memory', 'mcp', 'plugins']) {
        await page.evaluate(`window.dispatchEvent(new CustomEvent('varova:open-settings', { detail: { section: '${id}' } }))`)
        await page.until(`!!document.querySelector('.set-page .set-card')`)
        await wait(900)
        // Where `?.` is used, a missing button is passed over and the page is shown as it is. On
        // the `mcp` page a missing button throws.
        if (id === 'agent') await page.evaluate(`document.querySelector('.roles-pick')?.click()`)
        if (id === 'mcp') await page.evaluate(`[...document.querySelectorAll('.set-actions .btn')].at(-1).click()`)
        if (id === 'plugins') await page.evaluate(`document.querySelectorAll('.set-card')[2].querySelector('.btn')?.click()`)
        await wait(700)
        for (const width of [1480, 700]) {
          // The `agent` page gets a taller window, 2500 pixels and 3400 when narrow, and the
          // others get 1000.
          await size(width, id === 'agent' ? (width === 700 ? 3400 : 2500) : 1000)
          await wait(250)
          await page.screenshot(`/tmp/g26c/${language}-${id}-${width}.png`)
        }
        // The next page is opened and clicked at the same size as the first one.
        await size(1480, 2300)
      }
    }
  } finally {
    await program.end()
  }
}, 120000)
