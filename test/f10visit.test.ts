/*
 * Visits the library and the wiki and takes screenshots for a person to look at. Nothing is
 * asserted, so the test fails when a step throws or the time runs out. It goes through two looks,
 * first with an empty library and then with a filled one, and `show` does the same for each view:
 * open the menu, choose the view, wait for it, take two pictures. It ends with two clicks inside
 * the wiki.
 */
import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { test } from 'vitest'
import { openProgram, startWith } from './support/browser/index.ts'

test('look', async () => {
  const program = await openProgram()
  const { page, home, userData } = program
  try {
    const folder = join(home, 'project')
    mkdirSync(join(folder, 'docs'), { recursive: true })
    writeFileSync(join(folder, 'package.json'), '{"name":"shop","description":"A shop","scripts":{"dev":"vite"}}')
    writeFileSync(join(folder, 'README.md'), '# Shop\n\nA small shop. Read the [guide](docs/first-steps.md) first.\n\n## Setup\n\n- `npm install`\n- `npm run dev`\n\n```ts\nconst a = 1\n```\n')
    writeFileSync(join(folder, 'docs/first-steps.md'), '# Getting started\n\nBack to the [shop](../README.md).\n')
    writeFileSync(join(folder, 'docs/ar.md'), '# دليل الاستخدام\n\nهذا المتجر صغير.\n')
    const looks = [
      ['en-dark', { language: 'en', theme: 'obsidian' }],
      ['ar-light', { language: 'ar', theme: 'light' }],
    ] as const
    // `ready` is an expression that turns true once the view is there. The fixed waits give the
    // page time to settle before a click or a picture.
    const show = async (view: string, name: string, ready: string) => {
      await new Promise((r) => setTimeout(r, 2000))
      await page.click('.rail button[aria-expanded]')
      await new Promise((r) => setTimeout(r, 500))
      await page.screenshot('/tmp/f10/menu.png')
      await page.click(`[data-testid="rail-more-${view}"]`)
      await page.until(ready)
      // The numbers go into the file names and are not the window's width: 1100 is taken at 1500
      // pixels and 400 at 730.
      for (const width of [1100, 400]) {
        await page.session.send('Emulation.setDeviceMetricsOverride', { width: width === 1100 ? 1500 : 730, height: 1000, deviceScaleFactor: 1, mobile: false })
        await new Promise((r) => setTimeout(r, 1600))
        await page.screenshot(`/tmp/f10/${name}-${width}.png`)
      }
      // Back to the wide window, so that the next round finds the menu as this one did.
      await page.session.send('Emulation.setDeviceMetricsOverride', { width: 1500, height: 1000, deviceScaleFactor: 1, mobile: false })
    }
    // The empty round has to come first, because the files written in the second one stay.
    for (const filled of [false, true]) {
      if (filled) {
        mkdirSync(join(userData, 'artifacts'), { recursive: true })
        // The sizes grow by 90000 bytes a file, from 100 for the first to 630100 for the eighth.
        for (const [i, n] of ['report-q3.pdf', 'cat-with-a-very-long-name-that-goes-on.png', 'logo.svg', 'notes.docx', 'data.csv', 'تقرير المبيعات.pdf', 'photo.jpg', 'x.zip'].entries())
          writeFileSync(join(userData, 'artifacts', n), 'x'.repeat(100 + i * 90000))
      }
      for (const [name, settings] of looks) {
        await startWith(page, { recentPaths: [folder], ...settings })
        await show('library', `library-${filled ? 'full' : 'empty'}-${name}`, `document.querySelector('${filled ? '.library-card' : '.library-shelf'}') !== null`)
        if (filled) await show('wiki', `wiki-${name}`, `document.querySelector('.wiki') !== null`)
      }
    }
    // The last view shown was the wiki in Arabic, and these clicks rely on it still being open.
    await page.click('.wiki article a[title]')
    await new Promise((r) => setTimeout(r, 400))
    await page.click('.wiki header .btn')
    await new Promise((r) => setTimeout(r, 1500))
    await page.screenshot('/tmp/f10/wiki-regenerated.png')
  } finally {
    // A failed picture is ignored here; otherwise it would hide the real error and `program.end()`
    // would not run.
    await page.screenshot('/tmp/f10/last.png').catch(() => {})
    await program.end()
  }
}, 200000)
