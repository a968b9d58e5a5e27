/*
 * Opens the settings in English and in Arabic, each with a theme of its own, measures every
 * section in the list and takes pictures at two widths. Nothing is asserted. The measurements
 * gather in `out` and are printed together at the end, so a step that throws leaves them
 * unprinted.
 */
import { mkdirSync } from 'node:fs'
import { join } from 'node:path'
import { test } from 'vitest'
import { openProgram, startWith } from './support/browser/index.ts'

test('look', async () => {
  const program = await openProgram({ folder: '/tmp/g26b-build' })
  const { page, home } = program
  try {
    const folder = join(home, 'project')
    mkdirSync(folder)
    const wait = (ms: number) => new Promise((done) => setTimeout(done, ms))
    const size = (width: number) => page.session.send('Emulation.setDeviceMetricsOverride', { width, height: 920, deviceScaleFactor: 1, mobile: false })
    await size(1480)
    const out: unknown[] = []
    for (const [language, theme] of [['en', 'obsidian'], ['ar', 'light']]) {
      await startWith(page, { recentPaths: [folder], language, theme })
      await page.press('Control+,')
      await page.until(`!!document.querySelector('.posture')`)
      const ids = await page.evaluate<number>(`document.querySelectorAll('.section-list > button').length`)
      for (let i = 0; i < ids; i++) {
        // The buttons are looked up afresh for each click, so a list that is drawn anew in between
        // does no harm.
        await page.evaluate(`document.querySelectorAll('.section-list > button')[${i}].click()`)
        await wait(200)
        // Gives the section's heading, the distance in pixels from the top of the dialog to what
        // follows the head, and by how much the list of sections overflows. A last number of 0
        // means that the list fits.
        out.push(await page.evaluate(`(() => { const top = document.querySelector('.modal').getBoundingClientRect().top; const next = document.querySelector('.set-head')?.nextElementSibling; const list = document.querySelector('.section-list'); return [document.querySelector('.set-head h2')?.textContent, next && Math.round(next.getBoundingClientRect().top - top), list.scrollHeight - list.clientHeight].join(' ') })()`))
      }
      await page.evaluate(`document.querySelectorAll('.section-list > button')[5].click()`)
      await wait(300)
      await page.screenshot(`/tmp/g26b-${language}-all.png`)
      // The browser cuts 1e6 down to the furthest position there is, so `at` tells how far this
      // section could scroll.
      const at = await page.evaluate(`(() => { const s = document.querySelector('.settings-scroll'); s.scrollTop = 1e6; return s.scrollTop })()`)
      await page.evaluate(`void dispatchEvent(new CustomEvent('varova:open-settings', { detail: { section: 'security' } }))`)
      await wait(200)
      // The second number shows whether the new section starts at its top or keeps the old scroll
      // position.
      out.push('security from ' + at + ' to ' + (await page.evaluate(`document.querySelector('.settings-scroll').scrollTop`)))
      await size(700); await wait(300)
      await page.screenshot(`/tmp/g26b-${language}-all700.png`)
      await size(1480)
    }
    console.log(out.join('\n'))
  } finally {
    await program.end()
  }
})
